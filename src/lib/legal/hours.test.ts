import { expect, it } from 'vitest'
import { clockOf, hoursAfter, type LegalTimeEntry } from './hours.ts'

const entryOf = (hours: number) => ({ duration_minutes: hours * 60 }) as LegalTimeEntry

it('keeps the hundredths of hours that somebody looked at and left alone', () => {
  const all = Array.from({ length: 2400 }, (_, i) => (i + 1) / 100)
  const changed = all.filter((hours) => {
    const entry = entryOf(hours)
    return hoursAfter(entry, clockOf(entry)) !== hours
  })
  expect(changed).toEqual([])
  expect(hoursAfter(entryOf(0.29), '0:20')).toBe(0.33)
  expect(hoursAfter(entryOf(0.29), '1,25')).toBe(1.25)
})
