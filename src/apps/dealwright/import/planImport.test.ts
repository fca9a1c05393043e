/*
 * Checks how rows become deals and activities: closing days, currencies, outcomes told by a stage,
 * and the keys by which rows are known again. Apart from the first, the tests start from CSV text,
 * so the matching of columns and the reading of cells are covered as well.
 */
import { expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { localToday } from '#lib/day.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { activityFields, dealFields } from './importFields.ts'
import { planActivities, planDeals } from './planImport.ts'

/**
 * With a single stage, the rule that the last stage means won doesn't apply, so deals stay open
 * unless a row says otherwise.
 */
const known = {
  contacts: [],
  deals: [],
  stages: [{ id: 'lead', pipelineId: 'p', name: 'Lead', color: '#123456', order: 0 }],
  sources: [],
  people: [],
  currency: 'EUR',
  zone: 'UTC',
  stageOf: {},
}

it('closes nothing in the future, and says which deals have no closing day', () => {
  // Noon of today can still lie ahead when this runs, and the closing time must not pass the
  // present moment.
  const records = [{ closed: localToday() }, {}].map((more, row) => ({
    row,
    values: { title: 'Roof', outcome: 'Won', ...more },
  }))
  const { rows, notes } = planDeals(records as unknown as Parameters<typeof planDeals>[0], known)
  const [dated, undated] = rows.map(({ values }) => values.closedAt)
  expect(Date.parse(dated!)).toBeLessThanOrEqual(Date.now())
  expect(undated).toBeUndefined()
  expect(notes).toEqual(['1 deal won or lost without a closing day will count as closed today.'])
})

/**
 * The second argument replaces parts of what is known, such as the stages.
 */
const planFile = (text: string, more: object = {}) => {
  const rows = readCsv(text)
  const { records, problems } = readRecords(rows, {
    fields: dealFields,
    match: matchColumns(rows[0]!, dealFields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  return { ...planDeals(records, { ...known, ...more }), problems }
}

it('takes over the currency that an amount names, and refuses what contradicts or could be several', () => {
  // An amount without a sign takes the workspace's EUR. The last one is left out because several
  // currencies are written "kr" and EUR isn't one of them.
  const amounts = ['"SEK 90,000.00"', '"$1,200.50"', '500 €', '700', '"90,000 kr"']
  const plan = planFile(['Title,Amount', ...amounts.map((amount) => `Roof,${amount}`)].join('\n'))
  expect(plan.rows.map(({ values: { value, currency } }) => [value, currency])).toEqual([
    [90_000, 'SEK'],
    [1200.5, 'USD'],
    [500, 'EUR'],
    [700, 'EUR'],
  ])
  expect(plan.notes).toEqual([expect.stringContaining('1 deal will be left out')])

  // A dollar sign agrees with CAD but not with GBP, so B is refused while reading and never
  // reaches the plan. The column also settles which "kr" is meant. Rows are counted from the
  // heading, which makes B row 3.
  const { rows, problems } = planFile('Title,Amount,Currency\nA,$5,CAD\nB,$5,GBP\nC,5 kr,SEK')
  expect(rows.map(({ values }) => values.currency)).toEqual(['CAD', 'SEK'])
  expect(problems).toEqual([{ row: 3, field: 'Value', text: '$5', reason: 'Not in GBP' }])
})

it('knows a won deal by its stage where no column says so', () => {
  const stages = ['Lead', 'Signed'].map((name, order) => ({
    ...known.stages[0]!,
    id: name,
    name,
    order,
  }))
  // "Closed Won" and "Closed Lost" aren't stages here, yet they count as outcomes rather than
  // unknown stages: the first goes to the last stage, the second stays in the first. "Signed" is
  // won because it is the last stage, and only "Wonderland" is reported.
  const file = 'Title,Stage\nA,Closed Won\nB,Closed Lost\nC,Lead\nD,Signed\nE,Wonderland'
  const { rows, unknownStages } = planFile(file, { stages })
  expect(rows.map(({ values: { outcome, stageId } }) => [outcome, stageId])).toEqual([
    ['won', 'Signed'],
    ['lost', 'Lead'],
    ['open', 'Lead'],
    ['won', 'Signed'],
    ['open', 'Lead'],
  ])
  expect(unknownStages).toEqual(['Wonderland'])
})

it('knows the rows of files again that were brought in by earlier versions', () => {
  // The key has to stay the same letter for letter. It holds what the row said, not what was made
  // of it: the currency stays empty though the deal gets EUR, and empty labels are left out.
  expect(planFile('Title,Amount\nRoof,5').rows[0]!.key).toBe(
    'deals {"title":"Roof","value":5,"currency":"","stage":"","owner":"","companyName":"","contactName":"","contactEmail":"","priority":"","probability":null,"outcome":"","outcomeReason":"","source":"","expectedCloseDate":null,"created":null,"closed":null,"notes":""}',
  )
  const rows = readCsv('Title,Scheduled\nVisit,2026-04-01T14:30:00Z')
  const { records } = readRecords(rows, {
    fields: activityFields,
    match: matchColumns(rows[0]!, activityFields),
    conventions: settleConventions(rows),
    headerRow: 0,
  })
  // The time 14:30 is read for the activity itself, but the key keeps only the day.
  expect(planActivities(records, known).rows[0]!.key).toBe(
    'activities {"title":"Visit","type":"","deal":"","description":"","scheduledAt":"2026-04-01","completed":null}',
  )
})
