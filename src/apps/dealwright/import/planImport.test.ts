import { expect, it } from 'vitest'
import { localToday } from '#lib/day.ts'
import { planDeals } from './planImport.ts'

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
