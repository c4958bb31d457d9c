import {
  defaultLocale,
  type Locale,
  type MessageCatalog,
  messageCatalogs,
  type TranslationNamespace,
  translationNamespaces,
} from './catalogs';

export type MessageValues = Readonly<Record<string, string | number>>;

export function lookupMessage(catalog: MessageCatalog, path: string): string | undefined {
  let found: string | MessageCatalog | undefined = catalog;
  for (const name of path.split('.')) {
    if (typeof found !== 'object' || !Object.hasOwn(found, name)) return undefined;
    found = found[name];
  }
  return typeof found === 'string' ? found : undefined;
}

function splitKey(key: string): { namespace: TranslationNamespace; path: string } {
  const point = key.indexOf('.');
  const first = key.slice(0, point);
  const namespace = translationNamespaces.find((name) => name === first);
  const path = key.slice(point + 1);
  return namespace && path ? { namespace, path } : { namespace: 'common', path: key };
}

function fillPlaceholders(text: string, values: MessageValues): string {
  return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : '',
  );
}

/** The text in the locale, else in English, else the default given here, else the key. */
export function translateMessage(
  locale: Locale,
  key: string,
  defaultText?: string,
  values?: MessageValues,
): string {
  const { namespace, path } = splitKey(key);
  const text =
    lookupMessage(messageCatalogs[locale][namespace], path) ??
    lookupMessage(messageCatalogs[defaultLocale][namespace], path) ??
    defaultText ??
    key;
  return values ? fillPlaceholders(text, values) : text;
}
