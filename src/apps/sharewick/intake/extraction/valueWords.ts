import { writeDay } from '#core/ui/dayText.ts'
import { readDay } from '#lib/day.ts'
import type { ExtractionFieldSpec } from '#lib/extraction/unifiedExtractionSchema.ts'
import { writeNumber } from '#lib/numericText.ts'
import { capitalize } from '#lib/text.ts'

/** "monthly" is "Monthly", and "iso" the abbreviation that it is. */
export const choiceLabel = (value: string): string =>
  /^(iso|nso|sar|rsu|rsa)$/.test(value)
    ? value.toUpperCase()
    : capitalize(value.replace(/_money$/, '-money').replaceAll('_', ' '))

/** A value as people read it. */
export function valueWords(
  { type, choices }: Pick<ExtractionFieldSpec, 'type' | 'choices'>,
  value: unknown,
  locale: string,
): string {
  if (value === null || value === undefined || value === '') return ''
  if (type === 'boolean') return value ? 'Yes' : 'No'
  if (type === 'number') return writeNumber(String(value), locale)
  if (type === 'array') return Array.isArray(value) ? value.join(', ') : String(value)
  const day = type === 'date' && readDay(value)
  if (day) return writeDay(day)
  return choices ? choiceLabel(String(value)) : String(value)
}
