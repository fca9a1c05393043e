import { describe, expect, it } from 'vitest'
import { readCsv, writeCsv } from './csv.ts'
import { costOf } from './fraction.ts'
import { shortAge, timeAgo } from './relativeTime.ts'
import { initials, matchesSearch } from './text.ts'

describe('comma-separated files', () => {
  it('quotes what would tear a row and disarms formulas, but leaves numbers alone', () => {
    const row = ['Lee, "Ann"', 'two\nlines', '=1+1', '@home', '-1250.5', -3, null, '+1 555 010']
    expect(writeCsv([row])).toBe(`"Lee, ""Ann""","two\nlines",'=1+1,'@home,-1250.5,-3,,'+1 555 010`)
    expect(writeCsv([['a'], [1]], { quoteAll: true, lineEnd: '\r\n', byteOrderMark: true })).toBe(
      '\uFEFF"a"\r\n"1"',
    )
  })

  it('reads back what it wrote', () => {
    const rows = [
      ['Lee, "Ann"', 'two\r\nlines', '=1+1', ''],
      ['', '', '', 'x'],
    ]
    expect(readCsv(writeCsv(rows))).toEqual(rows)
    const tagged = [
      ['Name', 'Tags'],
      ['Ann', 'a; b; c'],
      ['Bo', 'a; b; c; d'],
    ]
    expect(readCsv(writeCsv(tagged))).toEqual(tagged)
  })

  it.each([
    ['semicolons with decimal commas', 'Name;Shares\r\nAnn;1,5\r\n\r\n', 'Ann', '1,5'],
    ['tabs', 'Name\tShares\nAnn, Bob\t2\n', 'Ann, Bob', '2'],
    ['a byte-order mark and old line ends', '\uFEFFName,Shares\rAnn,3', 'Ann', '3'],
    ['a quote that nothing closes', 'Name,Shares\n"Ann,4\n', '"Ann', '4'],
    ['a quote inside a cell', 'Name,Shares\nPipe 5" wide,5', 'Pipe 5" wide', '5'],
  ])('reads %s', (_, file, name, shares) => {
    expect(readCsv(file)).toEqual([
      ['Name', 'Shares'],
      [name, shares],
    ])
  })
})

describe('times and names', () => {
  const now = new Date('2027-03-10T12:00:00Z')

  it.each([
    ['2027-03-10T11:59:40Z', 'just now', 'just now'],
    ['2027-03-10T11:01:00Z', '59 minutes ago', '59m ago'],
    ['2027-03-10T10:30:00Z', '1 hour ago', '2h ago'],
    ['2027-03-09T00:00:00Z', '1 day ago', '2d ago'],
    ['2027-03-07T11:00:00Z', '3 days ago', '3d ago'],
    ['2027-03-10T14:00:00Z', 'in 2 hours', 'just now'],
    ['not a time', '', ''],
  ])('%s was %s', (moment, words, short) => {
    expect(timeAgo(moment, now)).toBe(words)
    expect(shortAge(moment, now)).toBe(short)
  })

  it('takes initials from the first two words', () => {
    expect(['maya', 'Ann  Mary Lee', ''].map(initials)).toEqual(['M', 'AM', ''])
  })

  it('finds what was typed, but no word that only stands for a missing text', () => {
    const found = (search: string) => matchesSearch(search, ['Maya Chen', null, undefined])
    expect([' maya ', 'mäyà', '', 'null'].map(found)).toEqual([true, true, true, false])
  })

  it('costs shares to the cent where floating point falls below the half', () => {
    expect(costOf(3, 1.005)).toBe(3.02)
    expect(costOf(1_000_000, 0.000_05)).toBe(50)
  })
})
