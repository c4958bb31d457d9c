import {
  type CSSProperties,
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { useI18n } from '../../locales/i18n';
import { type Film, listPassages, passageToOutputMs } from '../../mediaTiming/film';
import type { AutoCaptionSettings, CaptionCue } from '../../project/types';
import { captionLineText } from '../../scene/captions/breakCaptionLines';
import { type CaptionBox, computeCaptionBox } from '../../scene/captions/captionBox';
import { captionFontWeight } from '../../scene/captions/captionMetrics';
import { forgetTextWidths } from '../../scene/captions/captionTextMeasurer';
import { listFilmCaptions } from '../../scene/captions/filmCaptions';
import { toFontStack } from '../../scene/fontFamily';
import type { Size } from '../../scene/frame/frameLayout';
import { squircleSvgPath } from '../../scene/frame/squircle';
import { useTypedText } from '../document/useTypedText';
import { normalizeCaptionText } from '../editing/captionWordTimes';
import type { PreviewPlayerProps } from './PreviewPlayerProps';
import type { PreviewView, PreviewViewStore } from './previewView';
import { useFontCount } from './useFontCount';

export interface CaptionLayerControls {
  cancelEdit(): void;
}

interface CaptionLayerProps {
  ref?: Ref<CaptionLayerControls>;
  cues: readonly CaptionCue[];
  settings: AutoCaptionSettings;
  film: Film;
  surface: Size;
  /** In pixels. */
  exportSize: Size;
  view: PreviewViewStore;
  /** Called before an edit begins. */
  onPause(): void;
  onTyped?(isTyped: boolean): void;
  /** Without it, captions can't be edited here. */
  onEdit?: PreviewPlayerProps['onEditAutoCaption'];
}

/** The caption as it was stays while its text is being changed, also when that is saved meanwhile. */
interface CaptionEdit {
  box: CaptionBox;
  cues: readonly CaptionCue[];
  draft: string;
  /** What the caption says now. */
  written: string;
}

function isChanged({ draft, written }: CaptionEdit): boolean {
  const text = normalizeCaptionText(draft);
  return text !== '' && text !== normalizeCaptionText(written);
}

/** The caption of this moment. A click on it turns it into a text field. */
export function CaptionLayer({
  ref,
  cues,
  settings,
  film,
  surface,
  exportSize,
  view,
  onPause,
  onTyped,
  onEdit,
}: CaptionLayerProps) {
  const { currentTimeMs, passage, isPlaying } = useStore(view, useShallow(selectMoment));
  const played = listPassages(film)[passage];
  const captions = {
    cues: listFilmCaptions(cues, film)[passage] ?? [],
    settings,
    timeMs: played ? passageToOutputMs(played, currentTimeMs) : 0,
  };
  const [edit, setEdit] = useState<CaptionEdit | null>(null);
  useFontCount(forgetTextWidths);
  // Leaving the field saves the text. That also happens after Escape, when the edit has ended
  // already and nothing must be saved.
  const isEndedRef = useRef(true);
  const end = () => {
    isEndedRef.current = true;
    setEdit(null);
  };
  useImperativeHandle(ref, () => ({ cancelEdit: end }));

  // Letters have a least size, and lines break by the pixel. Measured in the preview's own pixels, the text
  // would fill more of the picture or less than in the export, or break elsewhere.
  const box = edit?.box ?? computeCaptionBox({ ...captions, surface: exportSize });
  if (!box) return null;
  const { editTarget } = box.layout;

  const begin = () => {
    onPause();
    isEndedRef.current = false;
    // The text field needs a readable font size in a small preview, too.
    const readable = computeCaptionBox({ ...captions, surface });
    const { text } = editTarget;
    setEdit({ box: { ...box, ...readable, layout: box.layout }, cues, draft: text, written: text });
  };
  const commit = ({ target: field, relatedTarget: next }: FocusEvent) => {
    if (isEndedRef.current || !edit) return;
    const { draft, written } = edit;
    if (isChanged(edit)) onEdit?.(editTarget, draft, edit.cues);
    // After a save, or a look at another window, the user goes on typing here, and also after a dialog,
    // such as that for the name of a new project.
    const goesOn = document.activeElement === field || next?.closest('[data-modal]');
    if (goesOn) setEdit({ ...edit, written: normalizeCaptionText(draft) || written });
    else end();
  };
  const { opacity, translateY, scale } = box.layout;
  const drawn = edit ? surface : exportSize;
  // At rest it is shown as it will be read: the playhead often lies where a caption only just appears.
  const isWhole = edit || !isPlaying;
  const caption = (
    <div
      className="absolute inset-x-0 flex justify-center"
      style={{
        bottom: `${settings.bottomOffset}%`,
        opacity: isWhole ? 1 : opacity,
        transform: isWhole ? undefined : `translateY(${translateY}px) scale(${scale})`,
        fontFamily: toFontStack(box.fontFamily),
        fontSize: box.fontSize,
        fontWeight: captionFontWeight,
        lineHeight: `${box.lineHeight}px`,
        color: settings.textColor,
      }}
    >
      {edit ? (
        <CaptionField
          box={box}
          draft={edit.draft}
          backgroundOpacity={settings.backgroundOpacity}
          isChanged={isChanged(edit)}
          onTyped={onTyped}
          onChange={(draft) => setEdit({ ...edit, draft })}
          onCommit={commit}
          onCancel={end}
        />
      ) : (
        <CaptionText
          box={box}
          backgroundOpacity={settings.backgroundOpacity}
          onEdit={onEdit && begin}
        />
      )}
    </div>
  );
  return (
    <div
      className="pointer-events-none absolute top-0 left-0 origin-top-left"
      style={{ ...drawn, transform: `scale(${surface.width / drawn.width})` }}
    >
      {caption}
    </div>
  );
}

function selectMoment({ currentTimeMs, passage, isPlaying }: PreviewView) {
  return { currentTimeMs, passage, isPlaying };
}

interface CaptionTextProps {
  box: CaptionBox;
  backgroundOpacity: number;
  onEdit?(): void;
}

function CaptionText({ box, backgroundOpacity, onEdit }: CaptionTextProps) {
  const { t } = useI18n();
  const { width, height, radius, padding, layout } = box;
  const lines = layout.visibleLines.map((line) => (
    <span key={line.startWordIndex} dir={line.direction} className="block whitespace-pre">
      {captionLineText(line)}
    </span>
  ));
  const style = {
    width,
    height,
    padding: `${padding.y}px 0`,
    background: `rgb(0 0 0 / ${backgroundOpacity})`,
    clipPath: `path("${squircleSvgPath({ x: 0, y: 0, width, height, radius })}")`,
  };
  if (!onEdit) {
    return (
      <div data-caption className="text-center" style={style}>
        {lines}
      </div>
    );
  }
  return (
    <button
      type="button"
      data-caption
      aria-label={`${t('settings.captions.editCurrent')}: ${layout.editTarget.text}`}
      // Outside of its shape, the focus mark would be cut off.
      className="pointer-events-auto cursor-text text-center -outline-offset-2 focus-visible:rounded-(--radius)"
      style={{ ...style, '--radius': `${radius}px` } as CSSProperties}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        onEdit();
      }}
    >
      {lines}
    </button>
  );
}

interface CaptionFieldProps {
  box: CaptionBox;
  draft: string;
  backgroundOpacity: number;
  isChanged: boolean;
  onTyped?(isTyped: boolean): void;
  onChange(draft: string): void;
  onCommit(event: FocusEvent): void;
  onCancel(): void;
}

/** The user has just pressed the caption in order to type there. */
function typeAtEnd(field: HTMLTextAreaElement | null): void {
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}

function CaptionField({
  box,
  draft,
  backgroundOpacity,
  isChanged,
  onTyped,
  onChange,
  onCommit,
  onCancel,
}: CaptionFieldProps) {
  const { t } = useI18n();
  useTypedText(isChanged, onTyped);
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    event.stopPropagation();
    if (event.key === 'Escape') onCancel();
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    event.currentTarget.blur();
  };
  return (
    <textarea
      ref={typeAtEnd}
      aria-label={t('settings.captions.editCurrent')}
      value={draft}
      rows={1}
      // Each line has its own direction, as when it is shown.
      className="pointer-events-auto field-sizing-content [unicode-bidi:plaintext] resize-none overflow-hidden text-center outline-2 outline-accent"
      style={{
        minWidth: box.width,
        maxWidth: box.maxTextWidth + 2 * box.padding.x,
        minHeight: box.height,
        padding: `${box.padding.y}px ${box.padding.x}px`,
        borderRadius: box.radius,
        background: `rgb(0 0 0 / ${backgroundOpacity})`,
      }}
      onChange={(event) => onChange(event.target.value)}
      onBlur={onCommit}
      onKeyDown={press}
    />
  );
}
