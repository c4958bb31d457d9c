// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises';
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
  const countShown = () =>
    document.querySelectorAll('[data-sonner-toast][data-removed=false]').length;
  ask('clip-1');
  await vi.waitFor(() => expect(countShown()).toBe(1));
  for (const id of ['clip-2', 'clip-1']) ask(id);
  await setTimeout(100);
  expect(countShown()).toBe(1);
});
