import { describe, expect, it } from 'vitest'
import { addMonths, daysBetween, monthsBetween, readDay } from './day.ts'
import { roundTo, splitWhole, wholeShares } from './number.ts'

describe('calendar days', () => {
  it.each([
    ['2027-01-31', 1, '2027-02-28'],
    ['2027-01-31', 2, '2027-03-31'],
    ['2028-01-31', 1, '2028-02-29'],
    ['2027-03-31', -1, '2027-02-28'],
    ['2027-11-30', 14, '2029-01-30'],
  ])('%s plus %i months is %s', (day, months, expected) => {
    expect(addMonths(day, months)).toBe(expected)
  })

  it('counts a month that starts on the 31st as complete on the last day of a shorter one', () => {
    expect(monthsBetween('2027-01-31', '2027-02-27')).toBe(0)
    expect(monthsBetween('2027-01-31', '2027-02-28')).toBe(1)
    expect(monthsBetween('2027-03-15', '2027-01-16')).toBe(-1)
    expect(daysBetween('2027-03-01', '2028-03-01')).toBe(366)
  })

  it('accepts a timestamp and refuses a day that does not exist', () => {
    expect(readDay('2027-05-04T23:30:00Z')).toBe('2027-05-04')
    expect(readDay('2027-02-30')).toBeUndefined()
  })
})

describe('exact arithmetic', () => {
  it('buys whole shares without losing one to floating point', () => {
    expect(wholeShares(0.3, 0.1)).toBe(3)
    expect(wholeShares(1_000_000, 1.1)).toBe(909_090)
    expect(wholeShares(500_000, 0.000_05)).toBe(10_000_000_000)
    expect(wholeShares(100, 0)).toBe(0)
  })

  it('rounds halves on the digits that people see, and splits without remainder', () => {
    expect(roundTo(1.005, 2)).toBe(1.01)
    expect(roundTo(2.5)).toBe(3)
    expect(splitWhole(100, [1, 1, 1])).toEqual([34, 33, 33])
  })
})
