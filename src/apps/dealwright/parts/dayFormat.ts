import type { Day } from '#lib/day.ts'
import type { DateFormat } from '#lib/deals/dealSettings.ts'

/** Writes days as the workspace has them: "31.03.2027". */
export const writeDayAs =
  (format: DateFormat) =>
  (day: Day): string => {
    const [year = '', month = '', date = ''] = day.split('-')
    return format.replace('YYYY', year).replace('MM', month).replace('DD', date)
  }

/** How a file's dates are read where it leaves that open. */
export const dayOrderOf = (format: DateFormat) => ({
  dayOrder: format.startsWith('DD') ? ('day-first' as const) : ('month-first' as const),
})
