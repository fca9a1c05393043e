import { expect, it } from 'vitest'
import { conditionCoverage } from './conditions.ts'

it.each([
  [[], undefined],
  [[undefined], undefined],
  [[60, 50], 'Condition percentages add up to 110% — more than the whole grant.'],
  [[100], 'Conditions cover 100% of the grant.'],
  [[0.1, 0.2], 'Conditions cover 0.3% of the grant; the rest follows the time schedule.'],
])('conditions of %j say %j', (parts, text) => {
  expect(conditionCoverage(parts.map((sharesPct) => ({ sharesPct })))?.text).toBe(text)
})
