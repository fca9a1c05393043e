import type { TranslatableString } from '#lib/forms/collectStrings.ts'

/** Texts that the player brings itself, unless the author words them anew. */
const isOurs = ({ context }: TranslatableString) => context === 'Button' || context === 'Validation'

/** What of a form is translated into a language. The player speaks it already. */
export function completion(
  strings: readonly TranslatableString[],
  texts: Readonly<Record<string, string>> = {},
) {
  const own = strings.filter((string) => !isOurs(string))
  const done = own.filter(({ key }) => texts[key]?.trim()).length
  // Rounded down: 199 of 200 isn't all.
  const percent = own.length ? Math.floor((done / own.length) * 100) : 100
  return { done, total: own.length, percent }
}

/** Whether its original says something else by now than what was translated. */
export const isReworded = (
  string: TranslatableString,
  text: string | undefined,
  original: string | null | undefined,
): boolean =>
  !isOurs(string) && Boolean(text?.trim() && original && original !== string.defaultValue)

export const isMissing = (string: TranslatableString, text: string | undefined): boolean =>
  !isOurs(string) && !text?.trim()
