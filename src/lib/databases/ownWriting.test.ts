import { expect, it } from 'vitest'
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
  ['en-US', 'date', '3/4/2027', '2027-03-04'],
  ['en-GB', 'date', '3/4/2027', '2027-04-03'],
  ['en-US', 'number', '', null],
  ['en-US', 'number', 'many', undefined],
])('reads as people in %s write: %s %j', (locale, type, text, value) => {
  const writing = writingOf(locale)
  expect(writing.read(column(type), text)).toEqual(value)
  if (typeof value === 'number')
    expect(writing.read(column(type), writing.plainNumber(value))).toBe(value)
})
