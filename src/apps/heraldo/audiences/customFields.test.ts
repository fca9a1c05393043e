/*
 * Checks how a custom number gets from a table file into a reader's stored fields, and how a
 * column header becomes a field name.
 */
import { expect, it } from 'vitest'
import { readRecords } from '#lib/tables/records.ts'
import { customKind, fieldName } from './customFields.ts'
import { prepareReaders } from './importReaders.ts'

it('reads a number as one, in the notation of its file', () => {
  const fields = [
    { key: 'email', label: 'Email' },
    { key: 'custom.spent', label: 'Spent', kind: customKind('number') },
  ]
  // With a decimal comma, the dot in "1.234,50" only groups thousands. The second reader shows
  // that 0 is kept and not taken for an empty cell.
  const rows = [
    ['Email', 'Spent'],
    ['a@x.example', '1.234,50'],
    ['b@x.example', '0'],
  ]
  const { records } = readRecords(rows, {
    fields,
    match: { email: 0, 'custom.spent': 1 },
    conventions: { decimal: ',', dayOrder: 'day-first' },
    headerRow: 0,
  })
  expect(prepareReaders(records).rows.map((row) => row.custom_fields)).toEqual([
    { spent: 1234.5 },
    { spent: 0 },
  ])
})

// "言語" leaves no letter from a to z, so it falls back to "field", which is taken here.
it.each([
  ['Postleitzahl / Ort', 'postleitzahl_ort'],
  ['Ville préférée', 'ville_preferee'],
  ['Schuhgröße', 'schuhgrosse'],
  ['言語', 'field_2'],
  ['Email', 'email_2'],
])('names the field of “%s”', (header, name) => {
  expect(fieldName(header, ['email', 'field'])).toBe(name)
})
