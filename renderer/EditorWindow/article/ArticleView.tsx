/*
 * Draws an article as a page, either to read or with fields to write in. It keeps no state of its
 * own: each change builds a new article from the one in the props and hands it to `onChange`, and
 * the caller must pass the result back before a field shows it. Whether typing is locked reaches
 * the fields through a context, past the components in between. For reading, the text of a step is
 * split into styled runs, which become a paragraph or a list.
 */
import { createContext, type ReactNode, use } from 'react';
import type {
  ArticleSection,
  ArticleSegment,
  ArticleTextRun,
  ArticleTextStyle,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import { articleAssetUrl } from '../../../bridge/records/cloudService';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { WebPicture } from '../cloud/WebPicture';
import {
  articleRunsToLines,
  articleSegmentPlainText,
  articleSegmentRuns,
  articleTextStyle,
  replaceSegmentText,
  stripBoldMarkers,
} from './articleText';

/** On the page's own white paper, whatever the theme. */
const field =
  'w-full rounded-control border border-[#d4d6dd] bg-white px-3 py-2 text-[#1c1d22] outline-none focus:border-accent focus:ring-1 focus:ring-accent [field-sizing:content]';

interface FieldProps {
  label: string;
  value: string | undefined;
  onChange(value: string): void;
  className?: string;
}

/** True while the service works on the article: its answer would take the place of what is typed. */
const LockContext = createContext(false);

/**
 * Locked fields are read-only rather than disabled, so their text can still be focused, selected
 * and copied. The empty string for a missing value keeps the input controlled; with `undefined`,
 * React would let the browser keep what was typed.
 */
function Line({ label, value, onChange, className }: FieldProps) {
  return (
    <input
      readOnly={use(LockContext)}
      aria-label={label}
      placeholder={label}
      dir="auto"
      value={value ?? ''}
      onChange={(event) => onChange(event.currentTarget.value)}
      className={classNames(field, className)}
    />
  );
}

/**
 * Follows the rules of `Line`, for text of several lines. It grows with its text through
 * `field-sizing` in `field`, starting from the minimum height in `className`.
 */
function Paragraph({ label, value, onChange, className }: FieldProps) {
  return (
    <textarea
      readOnly={use(LockContext)}
      aria-label={label}
      placeholder={label}
      dir="auto"
      value={value ?? ''}
      onChange={(event) => onChange(event.currentTarget.value)}
      className={classNames(field, 'resize-y', className)}
    />
  );
}

/** Introduction and conclusion. */
function ArticleSectionBlock({
  value,
  editable,
  label,
  onChange,
}: {
  value: ArticleSection | undefined;
  editable: boolean;
  label: string;
  /**
   * Gets only the part that was typed in. The caller has to merge it, or a new heading would wipe
   * out the body.
   */
  onChange(patch: Partial<Pick<ArticleSection, 'heading' | 'body'>>): void;
}) {
  const { t } = useI18n();
  if (editable) {
    return (
      <div className="flex w-full flex-col gap-2">
        <Line
          label={t('cloud.article.heading', { section: label })}
          value={value?.heading}
          onChange={(heading) => onChange({ heading })}
          className="text-lg font-semibold"
        />
        <Paragraph
          label={label}
          value={value?.body}
          onChange={(body) => onChange({ body })}
          className="min-h-16"
        />
      </div>
    );
  }
  // A section without any text takes no room for a reader. While editing, the fields are shown
  // even then, so that a missing section can be added.
  if (!value?.heading && !value?.body) return null;
  return (
    <div className="flex flex-col gap-1.5">
      {value.heading && <h2 className="text-xl font-semibold">{value.heading}</h2>}
      {value.body && <p className="text-lg text-pretty whitespace-pre-line">{value.body}</p>}
    </div>
  );
}

/**
 * A run's own style goes over the base one property at a time: a base with a colour and a size,
 * and a run with only another colour, give the run's colour in the base's size.
 */
function Runs({ runs, base }: { runs: readonly ArticleTextRun[]; base?: ArticleTextStyle }) {
  return runs.map(({ text, style }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the runs have no names, and never change places
    <span key={index} style={articleTextStyle({ ...base, ...style })}>
      {stripBoldMarkers(text)}
    </span>
  ));
}

/** The text of a step in the look that the service gives it. */
function ArticleSegmentText({
  segment,
  bodyStyle,
}: {
  segment: ArticleSegment;
  bodyStyle?: ArticleTextStyle;
}) {
  // The step's style replaces that of the theme as a whole. A step that sets only a colour doesn't
  // get the theme's font size here; only the runs are merged with their base.
  const base = segment.textStyle ?? bodyStyle;
  const runs = articleSegmentRuns(segment);
  // The base style is set on the paragraph or list as well as on the runs, because bullets and
  // numbers lie outside the spans and take their look from the list.
  const style = articleTextStyle(base);
  // Any other style, also a missing one, becomes a single paragraph, in which
  // `whitespace-pre-wrap` keeps the line breaks of the text.
  if (segment.style !== 'bullets' && segment.style !== 'numbered') {
    return (
      <p style={style} className="whitespace-pre-wrap">
        <Runs runs={runs} base={base} />
      </p>
    );
  }
  const List = segment.style === 'bullets' ? 'ul' : 'ol';
  return (
    <List
      style={style}
      className={classNames(
        'list-inside space-y-1',
        segment.style === 'bullets' ? 'list-disc' : 'list-decimal',
      )}
    >
      {articleRunsToLines(runs).map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no names either
        <li key={index}>
          <Runs runs={line} base={base} />
        </li>
      ))}
    </List>
  );
}

/**
 * Gives a step the same frame, context tag and picture in both modes; the caller passes either the
 * text or a field as `children`. The number is used only in the picture's alternative text.
 */
function Step({
  number,
  segment,
  children,
}: {
  number: number;
  segment: ArticleSegment;
  children: ReactNode;
}) {
  const { t } = useI18n();
  // A size counts only if it is a number. Otherwise the picture takes the full width, and its
  // height follows from its proportions.
  const { screenshotUrl, screenshotWidth: width, screenshotHeight: height } = segment;
  const image = articleAssetUrl(screenshotUrl);
  const isContext = segment.kind === 'context';
  return (
    <section
      className={classNames(
        'flex flex-col items-start gap-4',
        isContext && 'border-l-4 border-[#d4d6dd] pl-5',
      )}
    >
      {isContext && (
        <span className="rounded-tag bg-[#eef0f5] px-2 py-0.5 text-xs font-medium text-[#5a5d68]">
          {t('cloud.article.context')}
        </span>
      )}
      {children}
      {image && (
        <WebPicture
          address={image}
          alt={t('cloud.article.step', { number })}
          loading="lazy"
          style={{
            width: typeof width === 'number' ? width : '100%',
            height: typeof height === 'number' ? height : 'auto',
          }}
          className="max-w-full rounded-control border border-[#e3e5ea]"
        />
      )}
    </section>
  );
}

/**
 * Text that isn't a full address is shown as it is, because `new URL` would throw on it and break
 * the rendering of the page.
 */
function hostOf(address: string): string {
  return URL.canParse(address) ? new URL(address).host : address;
}

/** The article as a page to read or to write on. */
export function ArticleView({
  article,
  editable,
  isLocked,
  onChange,
}: {
  article: InstructionArticle;
  editable: boolean;
  /** Nothing can be typed for the moment. */
  isLocked: boolean;
  onChange(article: InstructionArticle): void;
}) {
  const { t } = useI18n();
  const { title, sourceMeta, segments = [], theme } = article;
  // The order of the spreads matters. For a section that doesn't exist yet, a typed body of `Hi`
  // gives an empty heading with `Hi`; for one that does, its own heading replaces the empty one,
  // and the typed part comes last.
  const section = (name: 'intro' | 'outro', label: string) => (
    <ArticleSectionBlock
      value={article[name]}
      editable={editable}
      label={label}
      onChange={(patch) =>
        onChange({ ...article, [name]: { heading: '', ...article[name], ...patch } })
      }
    />
  );
  // Finds the step by object identity, not by its text, so two steps that read the same aren't
  // mixed up. `changed` must therefore come from the `segments` of this same render. The other
  // steps keep their objects.
  const changeText = (changed: ArticleSegment, text: string) =>
    onChange({
      ...article,
      segments: segments.map((segment) =>
        segment === changed ? replaceSegmentText(segment, text) : segment,
      ),
    });
  return (
    <LockContext value={isLocked}>
      <article
        // Translations into Arabic, Hebrew, Persian and Urdu are read from right to left.
        dir="auto"
        className="mx-auto flex w-full max-w-5xl flex-col gap-9 rounded-panel bg-white px-14 py-12 text-[#1c1d22] select-text"
      >
        <header className="flex flex-col items-start gap-4">
          {editable ? (
            <Line
              label={t('cloud.article.title')}
              value={title}
              onChange={(value) => onChange({ ...article, title: value })}
              className="text-2xl font-bold"
            />
          ) : (
            title && <h1 className="text-2xl font-bold text-balance">{title}</h1>
          )}
          {sourceMeta?.url && (
            <span className="rounded-full bg-[#eef0f5] px-3 py-1 text-sm text-[#5a5d68]">
              {t('cloud.article.source', { host: hostOf(sourceMeta.url) })}
            </span>
          )}
          {section('intro', t('cloud.article.intro'))}
        </header>
        {segments.map((segment, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the steps have no names, and stay in order
          <Step key={index} number={index + 1} segment={segment}>
            {editable ? (
              <Paragraph
                label={t('cloud.article.stepText', { number: index + 1 })}
                value={articleSegmentPlainText(segment)}
                onChange={(text) => changeText(segment, text)}
                className="min-h-20 text-lg"
              />
            ) : (
              <ArticleSegmentText segment={segment} bodyStyle={theme?.bodyStyle} />
            )}
          </Step>
        ))}
        {(article.outro || editable) && (
          <footer>{section('outro', t('cloud.article.outro'))}</footer>
        )}
      </article>
    </LockContext>
  );
}
