import { writeMoment } from '#core/ui/dayText.ts'

/** A moment in the reader's own form. */
export function momentText(iso: string | null): string {
  const moment = new Date(iso ?? '')
  return Number.isNaN(moment.getTime()) ? '—' : writeMoment(moment)
}
