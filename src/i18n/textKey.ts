import type { enStrings } from './locales/en';

type PluralForm = '_zero' | '_one' | '_two' | '_few' | '_many' | '_other';
type WithoutForm<Name extends string> = Name extends `${infer Family}${PluralForm}` ? Family : Name;
type KeysOf<Table, Area extends string = ''> = {
  [Name in keyof Table & string]: Table[Name] extends string
    ? `${Area}${WithoutForm<Name>}`
    : KeysOf<Table[Name], `${Area}${Name}.`>;
}[keyof Table & string];

/** The name of a text, as "area.text". Those of a plural family are one name. */
export type TextKey = KeysOf<typeof enStrings>;

type Between<Key, Start extends string, End extends string> = Key extends `${Start}${infer Part}${End}`
  ? Part
  : never;

/** What completes the name of a text between these two: "survey" of `TextPart<'growth.', 'Title'>`. */
export type TextPart<Start extends string, End extends string = ''> = Between<TextKey, Start, End>;
