/*
 * Builds a store of time entries on first use, taking each matter's title from the sample matters,
 * which opens their store too. Titles are copied at that moment, so a matter renamed later keeps
 * its old title here.
 */
import { addDays, localToday } from '#lib/day.ts'
import type { LegalTimeEntry } from '#lib/legal/hours.ts'
import { sampleRows } from '../sampled.ts'
import { sampleMatters } from './matters.ts'

/**
 * A rate of 0 makes the entry not billable, and entries more than six days old count as billed: 7
 * is billed, 6 is not.
 */
const listed: [
  matter: string,
  person: string,
  daysAgo: number,
  minutes: number,
  rate: number,
  what: string,
][] = [
  ['lease', 'mara', 0, 90, 300, 'Answer to the landlord’s notice'],
  ['merger', 'mara', 0, 195, 320, 'Read Fernhill’s supply contracts'],
  ['patent', 'jonah', 1, 240, 350, 'Reply brief on claim construction'],
  ['dismissal', 'priya', 1, 75, 260, 'Call with the former employer’s counsel'],
  ['crash', 'tomas', 2, 45, 0, 'First talk with Ms. Ferrer'],
  ['merger', 'priya', 2, 150, 260, 'List of approvals for the merger'],
  ['patent', 'jonah', 3, 120, 350, 'Questions for the expert'],
  ['lease', 'tomas', 4, 60, 240, 'Land register and survey'],
  ['permit', 'tomas', 6, 105, 240, 'Letter to the River Authority'],
  ['dismissal', 'priya', 7, 180, 260, 'Claim for reinstatement'],
  ['merger', 'mara', 8, 210, 320, 'First draft of the purchase agreement'],
  ['lease', 'mara', 12, 30, 0, 'Filing'],
]

/**
 * sampleRows needs created_at to sort by.
 */
export type SampleTime = LegalTimeEntry & { created_at: string }

export const sampleHours = sampleRows<SampleTime>(() =>
  listed.map(([matter, person, daysAgo, duration_minutes, rate, description], n) => {
    const date = addDays(localToday(), -daysAgo)
    const matter_id = `sample-${matter}`
    // Hours fall from 18:00 to 10:00 and then start again, so entries of one day stay in the order
    // listed.
    return {
      id: `sample-time-${n}`,
      matter_id,
      matter:
        sampleMatters()
          .rows()
          .find(({ id }) => id === matter_id)?.title ?? '',
      user_id: `sample-${person}`,
      date,
      description,
      duration_minutes,
      billable: rate > 0,
      rate,
      billed: daysAgo > 6,
      created_at: `${date}T${String(18 - (n % 9)).padStart(2, '0')}:00:00.000Z`,
    }
  }),
)
