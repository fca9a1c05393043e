import type { FieldChoice } from '#core/registers/register.ts'
import { hues as hueClasses, type hues, type Look } from './styles.ts'

export type Hue = keyof typeof hues

/** Words with their colours, by the keys under which they are stored. */
export const looksOf = <Key extends string, Rest extends object = object>(
  table: Record<Key, { label: string; hue: Hue } & Rest>,
): Record<Key, Look & Rest> =>
  Object.fromEntries(
    Object.entries(table).map(([key, value]) => {
      const { hue, ...rest } = value as { label: string; hue: Hue }
      return [key, { ...rest, ...hueClasses[hue] }]
    }),
  ) as Record<Key, Look & Rest>

/** A stored word's look; one that no table knows is shown as it is. */
export const lookOf = <Found extends Look>(
  table: Readonly<Record<string, Found>>,
  key: string | null | undefined,
): Found | Look =>
  table[key ?? ''] ?? { label: (key ?? '').replaceAll('_', ' '), ...hueClasses.muted }

/** The words of a table as a form offers them. */
export const choicesOf = (table: Readonly<Record<string, { label: string }>>): FieldChoice[] =>
  Object.entries(table).map(([value, { label }]) => ({ value, label }))
