import type { enStrings } from './en';

type English = typeof enStrings;

/** Plural forms that a language has and English lacks. */
type FurtherPlurals = { [key: `${string}_${'zero' | 'two' | 'few' | 'many'}`]: string };

type Complete<Node> = {
  [Key in keyof Node]: Node[Key] extends string ? string : Complete<Node[Key]>;
} & FurtherPlurals;

type Partly<Node> = {
  [Key in keyof Node]?: Node[Key] extends string ? string : Partly<Node[Key]>;
} & FurtherPlurals;

/** A table that holds every key of the English one. */
export type CompleteTable = { [Area in keyof English]: Complete<English[Area]> };

/** A table whose missing keys are answered by the languages it falls back to. */
export type StringTable = { [Area in keyof English]?: Partly<English[Area]> };
