import { expect, it } from 'vitest'
import { compareContractFields, formatContractFieldValue } from './compareContracts.ts'

it.each([
  [null, 'value', '—'],
  [[], 'tags', '—'],
  [['a', 'b'], 'tags', 'a, b'],
  ['2026-03-05', 'effective_date', 'Mar 5, 2026'],
  ['soon', 'effective_date', 'soon'],
  [12500, 'value', '$12,500.00'],
  [0, 'value', '$0.00'],
  [false, 'auto_renew', 'No'],
  [{ a: 1 }, 'custom_fields', '{"a":1}'],
])('writes %j of "%s" as %s', (value, key, text) => {
  expect(formatContractFieldValue(value, key)).toBe(text)
})

it('says what was added, taken away and changed, each amount in its own currency', () => {
  const changes = compareContractFields(
    { tags: ['a', 'b'], value: 5, currency: 'EUR', department: 'Legal' },
    { tags: ['b', 'a'], value: 5, currency: 'USD', expiration_date: '2026-01-31' },
  ).filter(({ changed }) => changed)
  expect(
    changes.map(({ field, left, right, changeType }) => [field, left, right, changeType]),
  ).toEqual([
    ['value', '€5.00', '$5.00', 'modified'],
    ['currency', 'EUR', 'USD', 'modified'],
    ['expiration_date', '—', 'Jan 31, 2026', 'added'],
    ['department', 'Legal', '—', 'removed'],
    ['tags', 'a, b', 'b, a', 'modified'],
  ])
})
