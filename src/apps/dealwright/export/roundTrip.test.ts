/*
 * Writes one won deal, three contacts and three activities to CSV tables, reads them back through
 * the import's own column matching and planning, and expects the values it began with. The text
 * passes through writeCsv and readCsv, so headings, quoting, line breaks and number formats are
 * tested along with the planners. Fields that an import doesn't carry over are taken out before
 * comparing.
 */
import { expect, it } from 'vitest'
import { readCsv, writeCsv } from '#lib/csv.ts'
import type { Activity, Contact, Deal, Stage } from '#lib/deals/deal.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { fieldsOf, type ImportEntity } from '../import/importFields.ts'
import { type Known, planActivities, planContacts, planDeals } from '../import/planImport.ts'
import { exportTables } from './exportRecords.ts'

/**
 * The ids equal the names, so a stage found by its name in the file can be compared with the
 * stageId it began with.
 */
const stages = ['Lead', 'Won'].map(
  (name, order): Stage => ({ id: name, name, order, color: '#123456', pipelineId: 'p' }),
)
const deal = {
  id: 'd',
  title: 'Roof',
  value: 1234.5,
  currency: 'GBP',
  pipelineId: 'p',
  stageId: 'Won',
  contactName: 'Ida',
  contactEmail: 'ida@mill.example',
  companyName: 'Mill',
  probability: 100,
  expectedCloseDate: '2026-05-04',
  createdAt: '2026-03-01T12:00:00.000Z',
  ownerId: '',
  notes: 'First line\nsecond',
  priority: 'high',
  outcome: 'won',
  outcomeReason: 'Price',
  closedAt: '2026-05-02T12:00:00.000Z',
  position: 1,
  labels: ['hot', 'renewal'],
} satisfies Deal
const contact = (name: string, tags: string[]) =>
  ({
    id: name,
    name,
    email: '',
    phone: '1',
    company: 'Mill',
    tags,
    createdAt: '2026-03-01',
  }) as Contact
/**
 * The separators stand inside the tags here: "a, b" is one tag and has to come back as one, and so
 * does the one with a semicolon and quotes.
 */
const contacts = [
  contact('Ida', ['VIP', 'Messe 2026']),
  contact('Eda', ['a, b']),
  contact('Ito', ['a; "b"']),
]
const activity = (more: Partial<Activity>): Activity => ({
  id: '',
  dealId: 'd',
  type: 'meeting',
  title: 'Visit',
  description: '',
  scheduledAt: '2026-04-01T14:30:00.000Z',
  completedAt: '2026-04-01T15:45:00.000Z',
  createdAt: '',
  createdBy: '',
  ...more,
})
/**
 * The second meeting lies in the past without a completion. It stays open only because other rows
 * have one; otherwise planActivities would count it as held at its scheduled time.
 */
const activities = [
  activity({}),
  activity({ title: 'Never held', completedAt: null }),
  activity({ type: 'stage_change', title: 'Moved to Won', stageId: 'Won' }),
]

it('reads its own files as they were', () => {
  // The workspace pays in EUR, so GBP can only come back from the file itself. The deal is known
  // here because activities find their deal by its title: "Roof" leads back to the id "d".
  const known: Known = {
    contacts: [],
    deals: [deal],
    stages,
    sources: [],
    people: [],
    currency: 'EUR',
    zone: 'Europe/Berlin',
    stageOf: {},
  }
  const tables = exportTables({
    format: 'csv',
    entities: ['deals', 'contacts', 'activities'],
    companies: [],
    deals: [deal],
    allDeals: [deal],
    contacts,
    activities,
    stages,
    money: String,
  })
  const read = (entity: ImportEntity) => {
    const rows = readCsv(writeCsv(tables.find(({ kind }) => kind === entity)!.rows))
    const fields = fieldsOf[entity]
    const { records, problems } = readRecords(rows, {
      fields,
      match: matchColumns(rows[0]!, fields),
      conventions: settleConventions(rows),
      headerRow: 0,
    })
    expect(problems).toEqual([])
    return records as never
  }
  // The closing moment is compared by its day alone, since the import reads a day and sets the
  // time itself.
  const {
    id: _,
    pipelineId: _2,
    ownerId: _3,
    createdAt: _4,
    position: _5,
    closedAt,
    ...same
  } = deal
  const [brought] = planDeals(read('deals'), known).rows
  expect(brought!.values).toMatchObject(same)
  expect(brought!.values.closedAt?.slice(0, 10)).toBe(closedAt.slice(0, 10))
  const people = planContacts(read('contacts'), known).rows.map(({ values }) => [
    values.tags,
    values.knownSince?.slice(0, 10),
  ])
  expect(people).toEqual(contacts.map(({ tags, createdAt }) => [tags, createdAt]))
  expect(planActivities(read('activities'), known).rows.map(({ values }) => values)).toEqual(
    activities.map(({ id, createdAt, createdBy, ...kept }) => kept),
  )
})
