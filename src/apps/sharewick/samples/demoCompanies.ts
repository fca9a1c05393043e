import { type Day, localToday } from '#lib/day.ts'
import type { RegionCode } from '../frame/settings/regionProfiles.ts'
import type { NewCompany } from '../records/companies.ts'
import { gulfCompany } from './gulfCompany.ts'
import { preSeedCompany } from './preSeedCompany.ts'
import { SampleBook, type SampleRecords } from './sampleRecords.ts'
import { seriesBCompany } from './seriesBCompany.ts'

export interface DemoCompany {
  key: string
  title: string
  description: string
  company: NewCompany
  incorporationDaysAgo: number
  settings: { region: RegionCode }
  fill: (book: SampleBook) => void
}

export const DEMO_COMPANIES: readonly DemoCompany[] = [preSeedCompany, seriesBCompany, gulfCompany]

/** The company and its records as they stand on a day. */
export function demoCompanyOn(
  demo: DemoCompany,
  today: Day = localToday(),
): {
  company: NewCompany
  records: SampleRecords
} {
  const book = new SampleBook(today)
  demo.fill(book)
  return {
    company: { ...demo.company, incorporation_date: book.day(demo.incorporationDaysAgo) },
    records: book.records,
  }
}
