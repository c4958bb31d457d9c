import type { en } from './en';

type Translated<Texts> = {
  readonly [Name in keyof Texts]: Texts[Name] extends string ? string : Translated<Texts[Name]>;
};

type Messages = Translated<typeof en>;

type Partly<Texts> = {
  readonly [Name in keyof Texts]?: Texts[Name] extends string ? string : Partly<Texts[Name]>;
};

/** What a language leaves out is said in English. */
export type Translation = Partly<Messages>;

type PathIn<Texts> = {
  [Name in keyof Texts & string]: Texts[Name] extends string
    ? Name
    : `${Name}.${PathIn<Texts[Name]>}`;
}[keyof Texts & string];

export type TranslationNamespace = keyof Messages;

/** The dotted path of a text, from its namespace on. */
export type MessageKey = PathIn<Messages>;

/** The dotted path of a text within one namespace. */
export type MessageKeyIn<Namespace extends TranslationNamespace> = PathIn<Messages[Namespace]>;

/** The rest of the path of the texts that stand in one group. */
export type MessageKeyUnder<Group extends string> = MessageKey extends infer Key
  ? Key extends `${Group}.${infer Rest}`
    ? Rest
    : never
  : never;

export type MessageValues = Readonly<Record<string, string | number>>;

export type Translate = (key: MessageKey, values?: MessageValues) => string;
