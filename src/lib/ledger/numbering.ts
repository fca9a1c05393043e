import type { Database } from '../database.generated.ts'
import type { Day } from '../day.ts'
import { clamp } from '../number.ts'

export type NumberSequence = Database['public']['Tables']['ledgra_number_sequences']['Row']
export type NumberFormat = Pick<
  NumberSequence,
  'prefix' | 'separator' | 'next_number' | 'padding' | 'suffix' | 'reset_cadence'
>

export const resetCadences = {
  never: 'Never reset',
  yearly: 'Reset each fiscal year',
  monthly: 'Reset each month',
} as const

/** Numbers that begin anew say their year or month, or they would repeat. */
function periodLabel({ reset_cadence }: NumberFormat, today: Day, fiscalYearStart: number): string {
  const [year = '', month = ''] = today.split('-')
  if (reset_cadence === 'monthly') return `${year}-${month}-`
  if (reset_cadence !== 'yearly') return ''
  return `${Number(month) < fiscalYearStart ? Number(year) - 1 : year}-`
}

/** The number that the next document gets. */
export const previewNumber = (format: NumberFormat, today: Day, fiscalYearStart = 1): string =>
  [
    format.prefix,
    format.separator,
    periodLabel(format, today, fiscalYearStart),
    String(format.next_number || 0).padStart(Math.max(0, format.padding), '0'),
    format.suffix,
  ].join('')

/** What is stored of a sequence as typed. */
export const clampSequence = <Format extends Pick<NumberFormat, 'next_number' | 'padding'>>(
  format: Format,
): Format => ({
  ...format,
  next_number: Math.max(1, Math.trunc(format.next_number) || 1),
  padding: clamp(Math.trunc(format.padding) || 0, 0, 10),
})
