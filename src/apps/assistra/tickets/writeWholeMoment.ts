import { writeDate, writeTime } from '#core/ui/notation.ts'

/** "Jan 4, 2027 at 9:00 AM" */
export const writeWholeMoment = (moment: string | Date): string =>
  `${writeDate(moment)} at ${writeTime(moment)}`
