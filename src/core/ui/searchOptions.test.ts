import { expect, it } from 'vitest'
import { bestFirst, findsOption, meantOption } from './searchOptions.ts'

const items = [
  { text: 'Bolt M4', code: '1001' },
  { text: 'Straßenlampe', code: '10' },
  { text: 'Caribbean Netherlands' },
  { text: 'Netherlands' },
]

it.each([
  ['10', 'Straßenlampe'],
  ['strasse', 'Straßenlampe'],
  ['nether', 'Netherlands'],
  [' 1001', 'Bolt M4'],
])('offers first what "%s" means', (typed, expected) => {
  const found = bestFirst(items, typed).filter((item) =>
    findsOption(item, typed, ({ text, code }) => `${text} ${code}`),
  )
  expect(found[0]?.text).toBe(expected)
})

it.each([
  ['10', 'Straßenlampe'],
  ['nether', 'Netherlands'],
  ['bolt m4 ', 'Bolt M4'],
  // It only stands within one.
  ['lands', undefined],
  ['', undefined],
])('knows whether "%s" can mean one of them alone', (typed, expected) => {
  expect(meantOption(items, typed)?.text).toBe(expected)
})
