// @vitest-environment jsdom
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Toaster, toast } from '../../ui/toasts';
import { createTestDocument } from '../document/testing';
import { createEditingController } from '../editing/editingController';
import { createTimeline } from './createTimeline';

test('the latest question about a clip stays when those before it are taken back', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => root.unmount());
  root.render(<Toaster label="Notifications" closeLabel="Close" />);
  const { stores, controller } = createTestDocument();
  const editing = createEditingController({ stores, projectController: controller, notify: toast });
  const { makeOwnChange } = controller;
  const { selection } = createTimeline({ stores, editing, makeOwnChange, notify: toast });
  onTestFinished(selection.connect());
  const ask = (id: string) => {
    stores.timeline.setState({ selectedClipId: id });
    selection.deleteSelected();
  };
  const findShown = () => [...document.querySelectorAll('[data-sonner-toast]')];
  ask('clip-1');
  await vi.waitFor(() => expect(findShown()).toHaveLength(1));
  const [first] = findShown();
  for (const id of ['clip-2', 'clip-1']) ask(id);
  await vi.waitFor(() => {
    const shown = findShown();
    expect([shown.length, shown.includes(first!)]).toEqual([1, false]);
  });
});
