import { shortAge } from '#lib/relativeTime.ts'
import { writeMoment } from './notation.ts'

/** A moment for lists of events: the local date and time, and its age in short form. */
export const formatEventTime = (moment: string | Date, now: Date) =>
  Number.isNaN(new Date(moment).getTime())
    ? { absolute: '', relative: '' }
    : { absolute: writeMoment(moment), relative: shortAge(moment, now) }
