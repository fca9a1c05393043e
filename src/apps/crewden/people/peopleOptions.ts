import type { FieldChoice } from '#core/registers/register.ts'
import type { SearchOption } from '#core/ui/Combobox.tsx'

const known = new WeakMap<readonly FieldChoice[], SearchOption[]>()

/** Everyone as a search lists them, worked out once for all dialogs. */
export function peopleOptions(choices: readonly FieldChoice[]): SearchOption[] {
  const options =
    known.get(choices) ??
    choices.map(({ value, label, detail }) => ({ value, text: label, detail }))
  known.set(choices, options)
  return options
}
