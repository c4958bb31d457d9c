import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from 'react';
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
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { toFontStack } from '../../scene/fontFamily';
import type { Size } from '../../scene/frame/frameLayout';
import { squircleSvgPath } from '../../scene/frame/squircle';
import { useTypedText } from '../document/useTypedText';
import { normalizeCaptionText } from '../editing/captionWordTimes';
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
  onEdit?(target: CaptionEditTarget, text: string): void;
}

interface CaptionEdit {
  /**
   * The caption as it was, which stays while the text is being changed. Null after the text was saved
   * while the user goes on typing: it then is what the caption has become.
   */
  box: CaptionBox | null;
  draft: string;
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
  const { currentTimeMs, passage } = useStore(view, useShallow(selectMoment));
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
  const readBox = ({ isReadable }: { isReadable: boolean }) => {
    const box = computeCaptionBox({ ...captions, surface: exportSize });
    // The text field needs a readable font size in a small preview, too.
    const readable = isReadable ? computeCaptionBox({ ...captions, surface }) : null;
    return box && { ...box, ...readable, layout: box.layout };
  };
  const box = edit?.box ?? readBox({ isReadable: edit !== null });
  if (!box) return null;
  const { editTarget } = box.layout;
  const isChanged = (draft: string) =>
    normalizeCaptionText(draft) !== normalizeCaptionText(editTarget.text);

  const begin = () => {
    onPause();
    isEndedRef.current = false;
    setEdit({ box: readBox({ isReadable: true }), draft: editTarget.text });
  };
  /** The field has the focus again before it is gone. */
  const goOn = (draft: string) => {
    if (!isEndedRef.current) return;
    isEndedRef.current = false;
    setEdit({ box: null, draft });
  };
  const commit = (field: HTMLTextAreaElement) => {
    if (isEndedRef.current) return;
    end();
    const draft = field.value;
    if (normalizeCaptionText(draft) && isChanged(draft)) onEdit?.(editTarget, draft);
    // Only the window has lost the focus.
    if (document.activeElement === field) goOn(draft);
  };
  const { opacity, translateY, scale } = box.layout;
  const drawn = edit ? surface : exportSize;
  const caption = (
    <div
      className="absolute inset-x-0 flex justify-center"
      style={{
        bottom: `${settings.bottomOffset}%`,
        opacity: edit ? 1 : opacity,
        transform: edit ? undefined : `translateY(${translateY}px) scale(${scale})`,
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
          // A long text that was saved meanwhile may have become several captions.
          draft={edit.box || !isChanged(edit.draft) ? edit.draft : editTarget.text}
          backgroundOpacity={settings.backgroundOpacity}
          isChanged={isChanged(edit.draft)}
          onTyped={onTyped}
          onChange={(draft) => setEdit({ box, draft })}
          onFocus={goOn}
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

function selectMoment({ currentTimeMs, passage }: PreviewView) {
  return { currentTimeMs, passage };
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
      className="pointer-events-auto cursor-text text-center"
      style={style}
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
  onFocus(draft: string): void;
  onCommit(field: HTMLTextAreaElement): void;
  onCancel(): void;
}

function CaptionField({
  box,
  draft,
  backgroundOpacity,
  isChanged,
  onTyped,
  onChange,
  onFocus,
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
      // The user has just pressed the caption in order to type here.
      ref={(field) => {
        if (!field || document.activeElement === field) return;
        field.focus();
        field.setSelectionRange(field.value.length, field.value.length);
      }}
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
      onFocus={(event) => onFocus(event.target.value)}
      onBlur={(event) => onCommit(event.target)}
      onKeyDown={press}
    />
  );
}
