/*
 * Shows the timeline by itself in a page and moves its playhead, so that a benchmark can measure
 * it and see what is redrawn. Both functions work on one editor, made when the module loads, and
 * drive the interface through its stores. `show` has to come first, since `play` looks for the
 * rendered timeline in the document.
 */
import { createRoot } from 'react-dom/client';
import { captureProjectThumbnail } from '../renderer/EditorWindow/document/captureProjectThumbnail';
import { createEditor } from '../renderer/EditorWindow/editor/createEditor';
import { EditorProvider } from '../renderer/EditorWindow/editor/EditorProvider';
import { ShortcutsProvider } from '../renderer/EditorWindow/shortcuts/ShortcutsProvider';
import { TimelinePane } from '../renderer/EditorWindow/TimelinePane';
import { I18nProvider } from '../renderer/locales/i18n';
import { inEnglish } from '../renderer/locales/inEnglish';
import { normalizeEditorState } from '../renderer/project/normalizeEditorState';
import { toast } from '../renderer/ui/toasts';
import '../renderer/styles.css';

const editor = createEditor({
  notify: toast,
  t: inEnglish,
  captureThumbnail: captureProjectThumbnail,
});

/** Shows an edit of a recording with this sound. */
export function show(edit: object, durationSeconds: number, videoPath: string): void {
  const { timeline, ui, project } = editor.stores;
  const { clipRegions, zoomRegions, annotationRegions, autoCaptions } = normalizeEditorState(edit);
  // The stores are filled before anything is rendered, so the first drawing already has all blocks
  // and the duration.
  timeline.setState({ clipRegions, zoomRegions, annotationRegions, autoCaptions });
  project.setState({ videoPath, loading: false });
  ui.setState({ duration: durationSeconds });
  document.documentElement.classList.add('dark');
  createRoot(document.getElementById('root')!).render(
    <I18nProvider>
      <ShortcutsProvider>
        <EditorProvider editor={editor}>
          <div className="flex h-full flex-col justify-end">
            <TimelinePane />
          </div>
        </EditorProvider>
      </ShortcutsProvider>
    </I18nProvider>,
  );
}

/** Plays for some frames; answers which parts of the timeline were drawn meanwhile. */
export async function play(frames: number): Promise<string[]> {
  const { ui } = editor.stores;
  const nextFrame = () => new Promise(requestAnimationFrame);
  // Away from the ruler's first label, which is lit while the playhead stands there.
  ui.setState({ currentTime: 0.5 });
  // The jump to 0.5 s is drawn before the observer starts, so it isn't counted.
  await nextFrame();

  const drawn = new Set<string>();
  const note = (records: MutationRecord[]) => {
    for (const { target } of records) {
      // When text changes, the target is a text node, which has no `closest` or `outerHTML`; its
      // parent stands in.
      const element = target instanceof Element ? target : target.parentElement!;
      // Whatever changes inside the playhead counts as one entry, so a clean run answers just
      // `playhead`. Other elements are told by the start of their HTML.
      drawn.add(element.closest('[data-playhead]') ? 'playhead' : element.outerHTML.slice(0, 120));
    }
  };
  const observer = new MutationObserver(note);
  const everything = { subtree: true, childList: true, attributes: true, characterData: true };
  observer.observe(document.querySelector('[data-timeline]')!, everything);
  for (let frame = 1; frame <= frames; frame++) {
    ui.setState({ currentTime: 0.5 + frame / 30 });
    await nextFrame();
  }
  // Records that weren't delivered yet would be lost on disconnecting.
  note(observer.takeRecords());
  observer.disconnect();
  return [...drawn];
}
