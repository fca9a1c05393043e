/*
 * Checks that typed numbers and dates are read by the habits of a locale, and that other evidence
 * can override them. Each case builds a writing from a locale's notation and reads through a bare
 * column, whose options are empty unless a test sets a date pattern.
 */
import { expect, it } from 'vitest'
import { notationOf } from '#lib/notation.ts'
import { writingOf } from './ownWriting.ts'

const column = (type: string) => ({ id: type, name: type, type, options: {} })

it.each([
  ['de-DE', 'number', '1.234,56', 1234.56],
  ['de-DE', 'number', '12,5', 12.5],
  ['de-DE', 'number', '12.5', 12.5],
  ['de-DE', 'number', '$1,250.50', 1250.5],
  ['de-DE', 'date', '3.4.2027', '2027-04-03'],
  ['en-US', 'number', '1,234', 1234],
  ['en-US', 'number', '12,5', 12.5],
  ['en-US', 'number', '1234,567', undefined],
  ['en-US', 'date', '3/4/2027', '2027-03-04'],
  ['en-GB', 'date', '3/4/2027', '2027-04-03'],
  ['en-US', 'number', '', null],
  ['en-US', 'number', 'many', undefined],
])('reads as people in %s write: %s %j', (locale, type, text, value) => {
  const writing = writingOf(notationOf(locale))
  expect(writing.read(column(type), text)).toEqual(value)
  // What a field begins with must read back as the same number, so opening and leaving it changes
  // nothing.
  if (typeof value === 'number')
    expect(writing.read(column(type), writing.plainNumber(value))).toBe(value)
})

it('lets texts that were written together settle what one alone leaves open', () => {
  const { read, readerFor } = writingOf(notationOf('en-US'))
  // No month is 13, so the second text proves day-first for both.
  const together = readerFor([['05/04/2027'], ['13/04/2027']])
  expect(together(column('date'), '05/04/2027')).toBe('2027-04-05')
  // Alone, the same text follows the month-first habit of en-US.
  expect(read(column('date'), '05/04/2027')).toBe('2027-05-04')
  // A date is changed as its column shows it, whatever the reader's own habit.
  const british = { ...column('date'), options: { dateFormat: 'dd/MM/yyyy' } }
  expect(read(british, '05/04/2027')).toBe('2027-04-05')
})
