import { describe, expect, it } from 'vitest'
import { addMonths, daysBetween, monthsBetween, readDay } from './day.ts'
import { roundTo, splitWhole, wholeShares } from './number.ts'
import { readTypedNumber, writeNumber } from './numericText.ts'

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

describe('typed numbers', () => {
  const money = { decimals: true }
  const mistake = undefined
  it.each([
    ['en-US', '1234567', {}, '1234567'],
    ['en-US', '1,234,567', {}, '1234567'],
    ['en-US', '$ 1 234.50', money, '1234.50'],
    ['en-US', '12.', money, '12'],
    ['en-US', '-5', money, mistake],
    ['en-US', '-0', money, '0'],
    ['en-US', '−5', { negative: true }, '-5'],
    ['en-US', '(1,250.00)', { decimals: true, negative: true }, '-1250.00'],
    ['en-US', 'Rs.500', money, '500'],
    ['en-US', 'Dhs. 12,500.00', money, '12500.00'],
    ['en-IN', '12,34,567.5', money, '1234567.5'],
    ['de-DE', '250000,50', money, '250000.50'],
    ['de-DE', '0,25', money, '0.25'],
    ['de-DE', '5.000.000', money, '5000000'],
    ['de-DE', '1.234', money, '1234'],
    ['fr-FR', '1\u202f234,5', money, '1234.5'],
    ['de-CH', '1’234.50', money, '1234.50'],
    // Pasted from where the signs mean the opposite, but clear.
    ['en-US', '1.234,50', money, '1234.50'],
    ['en-US', '1.234.567', {}, '1234567'],
    ['de-DE', '1,234.50', money, '1234.50'],
    ['en-US', '12,5', money, '12.5'],
    ['de-DE', '1000.50', money, '1000.50'],
    ['de-DE', '0.250', money, '0.250'],
    // From a Japanese keyboard.
    ['ja-JP', '１，２３４．５', money, '1234.5'],
    // No currency has a tenth of a cent: these are thousands to whoever wrote them.
    ['de-DE', '4,600', { places: 2 }, mistake],
    ['en-US', '4.600', { places: 2 }, mistake],
    ['en-US', '4,600', { places: 2 }, '4600'],
    ['de-DE', '4,600', { places: 3 }, '4.600'],
    ['en-US', '1,204.125', { places: 2 }, mistake],
    ['ja-JP', '1200.5', { places: 0 }, mistake],
    // A thousand times too much or too little, if it were guessed.
    ['de-DE', '1000.500', money, mistake],
    ['en-US', '250000,500', money, mistake],
    ['fr-FR', '1.234', money, mistake],
    ['en-US', '1.2.3', money, mistake],
    ['en-US', '5-10', {}, mistake],
    // A figure with its sums would otherwise become another one.
    ['de-DE', '100*1,19', money, mistake],
    ['de-DE', '=5000*1,2', money, mistake],
    ['en-US', '100+19', money, mistake],
    ['en-US', '12 shares', {}, mistake],
    ['en-US', 'abc', {}, mistake],
    ['en-US', '$2.5M', money, mistake],
    ['en-US', '1e6', {}, mistake],
    ['en-US', '1,200 USD', money, '1200'],
    ['en-US', '12.75', {}, mistake],
    ['en-US', '12.00', {}, '12'],
    ['en-US', '12.000', {}, mistake],
    ['de-DE', '12,000', {}, mistake],
    ['en-US', '12.000', money, '12.000'],
  ])('where it is written as in %s, %s is read %j as %s', (locale, typed, kind, read) => {
    const { number, problem } = readTypedNumber(typed, locale, kind)
    expect(problem ? mistake : number).toBe(read)
  })

  it.each([
    ['en-US', '1234567', '1,234,567'],
    ['en-US', '-1234.5678', '-1,234.5678'],
    ['en-US', '', ''],
    ['en-US', 'n/a', 'n/a'],
    ['en-IN', '-123456789.5', '-12,34,56,789.5'],
    ['de-DE', '1234567.50', '1.234.567,50'],
  ])('in %s, %s is shown as %s', (locale, held, shown) => {
    expect(writeNumber(held, locale)).toBe(shown)
  })
})
