import { shadeNames } from '#core/ui/shades.ts'
import type { SelectOption } from '#lib/databases/model.ts'

/** The colours offered for the options of a column, in their order. */
export const optionColorPalette = shadeNames

/** An option that joins so many others. */
export const newOption = (name: string, count: number): SelectOption => ({
  id: crypto.randomUUID(),
  name,
  color: optionColorPalette[count % optionColorPalette.length]!,
})
