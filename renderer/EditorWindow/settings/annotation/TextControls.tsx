/*
 * Edits a text annotation: its words, font, size, emphasis, alignment and colours. The parts for
 * font, emphasis and colours hold no copy of the style; they draw what the annotation says and
 * send back just the fields that change, together with the annotation's id added at the top. The
 * text goes through a command of its own. Two shared refs link the text field with the code that
 * adds annotations, so that a new one can be typed into at once.
 */
import {
  TextAlignCenterIcon,
  TextAlignLeftIcon,
  TextAlignRightIcon,
  TextBIcon,
  TextItalicIcon,
  TextUnderlineIcon,
} from '@phosphor-icons/react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../../locales/i18n';
import type { AnnotationStyle } from '../../../project/types';
import { nameFont, textFonts, toFontStack } from '../../../scene/fontFamily';
import { Button } from '../../../ui/Button';
import { ColorField } from '../../../ui/ColorPicker';
import { IconButton } from '../../../ui/IconButton';
import { SegmentedControl } from '../../../ui/SegmentedControl';
import { Select } from '../../../ui/Select';
import { TextArea } from '../../../ui/TextField';
import { useEditorStores } from '../../document/EditorStoresProvider';
import { exampleText } from '../../editing/regionEdits';
import { useEditingController } from '../../editor/EditorProvider';
import { AddFontDialog } from '../../fonts/AddFontDialog';
import { getCustomFonts } from '../../fonts/customFonts';
import { annotationSwatches } from '../colorSwatches';
import { LabelledRow } from '../LabelledRow';
import type { AnnotationControlsProps } from './AnnotationControlsProps';

/**
 * In pixels. The select works with strings, so a size of 24 goes in as "24" and is turned back
 * with Number before it is stored.
 */
const fontSizeOptions = [12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 48, 56, 64, 72, 80, 96, 128];

/**
 * What the parts below share: the present style to draw, and a way to change it. `change` takes
 * only the fields that differ, such as `{ color }`, and the annotation's id is already bound in
 * it.
 */
interface StyleProps {
  style: AnnotationStyle;
  change(style: Partial<AnnotationStyle>): void;
}

function Font({ style, change }: StyleProps) {
  const { t } = useI18n();
  const fontLabel = t('editor.annotations.fontStyle');
  const sizeLabel = t('editor.annotations.size');
  // The function itself is handed over, so the fonts are read once, when this part mounts. From
  // then on the state is a snapshot, which has to be refreshed by hand after a font is added.
  const [customFonts, setCustomFonts] = useState(getCustomFonts);
  // Built-in fonts come first, then the user's own. Only the first of the custom fonts carries the
  // heading, so it stands once above their group, and not at all when there are none. Each label
  // is drawn in the font that it names.
  const listed = [
    ...textFonts.map(({ value, id, drawn }) => ({
      value,
      label: <span style={{ fontFamily: drawn }}>{t(`editor.fontStyles.${id}`)}</span>,
    })),
    ...customFonts.map(({ fontFamily, name }, index) => ({
      value: fontFamily,
      label: <span style={{ fontFamily: toFontStack(fontFamily) }}>{name}</span>,
      heading: index === 0 ? t('editor.annotations.customFonts') : undefined,
    })),
  ];
  // The font of a new annotation isn't in the list, so it is added under its own name.
  const own = { value: style.fontFamily, label: nameFont(style.fontFamily) };
  // The whole `fontFamily` string has to be equal. Without the extra option, the select would hold
  // a value that none of its options has.
  const isListed = listed.some(({ value }) => value === style.fontFamily);
  const options = isListed ? listed : [own, ...listed];
  return (
    <>
      <div className="grid grid-cols-[1fr_96px] gap-2">
        <Select
          label={fontLabel}
          placeholder={t('editor.annotations.selectStyle')}
          value={style.fontFamily}
          onChange={(fontFamily) => change({ fontFamily })}
          options={options}
        />
        <Select
          label={sizeLabel}
          value={String(style.fontSize)}
          onChange={(size) => change({ fontSize: Number(size) })}
          options={fontSizeOptions.map((size) => ({ value: String(size), label: `${size}px` }))}
        />
      </div>
      <AddFontDialog
        onFontAdded={({ fontFamily }) => {
          // Reads the list again, since the snapshot from the mount doesn't have the new font.
          // Otherwise the font would be chosen below but treated as one that isn't in the list.
          setCustomFonts(getCustomFonts());
          change({ fontFamily });
        }}
      />
    </>
  );
}

/**
 * Each button compares the style with one exact value, and any other value counts as off. So a
 * `fontWeight` of "normal" shows bold as inactive, and a click sends "bold"; the next click sends
 * "normal" again. Alignment is a choice of one among three, so it is a segmented control and not a
 * set of toggles.
 */
function Emphasis({ style, change }: StyleProps) {
  const { t } = useI18n();
  const isBold = style.fontWeight === 'bold';
  const isItalic = style.fontStyle === 'italic';
  const isUnderlined = style.textDecoration === 'underline';
  return (
    <div className="grid grid-cols-2 items-center gap-2">
      <div className="flex gap-1">
        <IconButton
          label={t('editor.annotations.toggleBold')}
          icon={<TextBIcon size={18} />}
          active={isBold}
          onClick={() => change({ fontWeight: isBold ? 'normal' : 'bold' })}
        />
        <IconButton
          label={t('editor.annotations.toggleItalic')}
          icon={<TextItalicIcon size={18} />}
          active={isItalic}
          onClick={() => change({ fontStyle: isItalic ? 'normal' : 'italic' })}
        />
        <IconButton
          label={t('editor.annotations.toggleUnderline')}
          icon={<TextUnderlineIcon size={18} />}
          active={isUnderlined}
          onClick={() => change({ textDecoration: isUnderlined ? 'none' : 'underline' })}
        />
      </div>
      <SegmentedControl<AnnotationStyle['textAlign']>
        label={t('editor.annotations.textContent')}
        value={style.textAlign}
        onChange={(textAlign) => change({ textAlign })}
        options={[
          {
            value: 'left',
            label: <TextAlignLeftIcon size={18} />,
            name: t('editor.annotations.alignLeft'),
          },
          {
            value: 'center',
            label: <TextAlignCenterIcon size={18} />,
            name: t('editor.annotations.alignCenter'),
          },
          {
            value: 'right',
            label: <TextAlignRightIcon size={18} />,
            name: t('editor.annotations.alignRight'),
          },
        ]}
      />
    </div>
  );
}

function Colors({ style, change }: StyleProps) {
  const { t } = useI18n();
  const textLabel = t('editor.annotations.textColor');
  const backgroundLabel = t('editor.annotations.background');
  // "transparent" is a keyword, not a hex colour, so the picker gets black as its starting value
  // in that case, while `shown` still receives the real value and the caption says that there is
  // none. Clearing the background writes the keyword back.
  const isClear = style.backgroundColor === 'transparent';
  return (
    <>
      <LabelledRow label={textLabel}>
        <ColorField
          label={textLabel}
          value={style.color}
          onChange={(color) => change({ color })}
          swatches={annotationSwatches}
          className="w-full"
        />
      </LabelledRow>
      <LabelledRow label={backgroundLabel}>
        <ColorField
          label={backgroundLabel}
          value={isClear ? '#000000' : style.backgroundColor}
          shown={style.backgroundColor}
          caption={t(isClear ? 'editor.annotations.none' : 'settings.background.color')}
          onChange={(backgroundColor) => change({ backgroundColor })}
          swatches={annotationSwatches}
          footer={
            <Button
              size="sm"
              className="w-full"
              onClick={() => change({ backgroundColor: 'transparent' })}
            >
              {t('editor.annotations.clearBackground')}
            </Button>
          }
          className="w-full"
        />
      </LabelledRow>
    </>
  );
}

export function TextControls({ annotation }: AnnotationControlsProps) {
  const { t } = useI18n();
  const { annotationCommands } = useEditingController();
  // One object is spread into all three style parts. The id is taken from the annotation of this
  // render, so a change goes to the annotation that is on screen.
  const styleProps: StyleProps = {
    style: annotation.style,
    // Passes a partial style on; the fields that a control leaves out aren't mentioned to the
    // command.
    change: (style) => annotationCommands.handleAnnotationStyleChange(annotation.id, style),
  };
  const { annotationTextRef, addedAnnotationIdRef } = useEditorStores().parts;
  // Only a new annotation's text field takes the focus. When an annotation is selected by the arrow
  // keys or by an undo, the timeline keeps the focus.
  useEffect(() => {
    // The ref holds the id of an annotation that waits for the focus. Another id, or null, means
    // that this one was merely selected.
    if (addedAnnotationIdRef.current !== annotation.id) return;
    // Emptied before focusing, so that the request is met once. If the id stayed, selecting the
    // same annotation again later would take the focus away from the timeline.
    addedAnnotationIdRef.current = null;
    // Effects run after React has attached the refs, so the field for this annotation is already
    // there, even though its key has just made it anew.
    annotationTextRef.current?.focus();
  }, [annotation.id, addedAnnotationIdRef, annotationTextRef]);
  // The key gives each annotation a fresh text field, so the cursor, selection and scroll position
  // of one don't carry over to the next. An empty `textContent` falls back to `content`.
  return (
    <>
      <TextArea
        key={annotation.id}
        ref={annotationTextRef}
        data-awaits-text=""
        label={t('editor.annotations.textContent')}
        placeholder={t('editor.annotations.textPlaceholder')}
        value={annotation.textContent || annotation.content}
        onChange={(text) => annotationCommands.handleAnnotationContentChange(annotation.id, text)}
        rows={5}
        // The example text is selected, so that the first key replaces it.
        onFocus={({ currentTarget }) => {
          if (currentTarget.value === exampleText()) currentTarget.select();
        }}
      />
      <Font {...styleProps} />
      <Emphasis {...styleProps} />
      <Colors {...styleProps} />
    </>
  );
}
