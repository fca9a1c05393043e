import { expect, it } from 'vitest'
import {
  aggregateCustomReport,
  describeCustomReport,
  migrateSavedReport,
  normalizeCustomReport,
  type ReportRecord,
} from './customReport.ts'

it.each([
  [
    'an unknown source',
    { source: 'robots', groupBy: 'soul', measure: 'weight', name: '  ' },
    { name: 'Untitled report', source: 'invoices', groupBy: 'contact', measure: 'total' },
  ],
  [
    'a period without days',
    { source: 'items', preset: 'this_month', includeInactive: 'yes' },
    { preset: 'all_time', statuses: [], includeInactive: false },
  ],
  [
    'statuses of another source',
    { source: 'bills', statuses: ['sent', 'paid'], preset: 'this_year', from: '2024-01-01' },
    { statuses: ['paid'], preset: 'this_year', from: undefined },
  ],
])('repairs %s', (_, given, repaired) => {
  const config = normalizeCustomReport(given)
  expect({ from: undefined, ...config }).toMatchObject(repaired)
  expect(normalizeCustomReport(config)).toEqual(config)
})

it('opens reports of the older form', () => {
  const old = { id: 'a', source: 'expenses', groupBy: 'contact', measure: 'amount_sum' }
  const report = migrateSavedReport(old)
  expect(report).toMatchObject({ id: 'a', groupBy: 'vendor', measure: 'amount' })
  expect(describeCustomReport(report)).toBe('Expenses · by Vendor · Amount · Last 12 months')
})

const record = (date: string, status: string, total: number, count = 1): ReportRecord => ({
  date,
  count,
  groups: { status: { key: status, label: status } },
  values: { total },
})
const records = [
  record('2024-12-01', 'sent', 0.1),
  record('2025-01-01', 'paid', 0.2),
  record('2025-01-01', 'draft', 0.3, 2),
]
it.each([
  [
    'status',
    'total',
    [
      ['draft', 0.3, 50],
      ['paid', 0.2, 33.33],
      ['sent', 0.1, 16.67],
    ],
    0.6,
  ],
  [
    'status',
    'count',
    [
      ['draft', 2, 50],
      ['paid', 1, 25],
      ['sent', 1, 25],
    ],
    4,
  ],
  [
    'status',
    'average',
    [
      ['paid', 0.2, null],
      ['draft', 0.15, null],
      ['sent', 0.1, null],
    ],
    0.15,
  ],
  [
    'quarter',
    'total',
    [
      ['Q4 2024', 0.1, 16.67],
      ['Q1 2025', 0.5, 83.33],
    ],
    0.6,
  ],
  ['none', 'count', [['All records', 4, 100]], 4],
  ['currency', 'count', [['—', 4, 100]], 4],
])('groups by %s and measures the %s', (groupBy, measure, rows, total) => {
  const result = aggregateCustomReport(records, { source: 'invoices', groupBy, measure })
  expect(result.rows.map(({ label, value, share_pct }) => [label, value, share_pct])).toEqual(rows)
  expect(result.total).toBe(total)
})
