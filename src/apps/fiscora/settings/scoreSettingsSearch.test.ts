import { expect, it } from 'vitest'
import { scoreSettingsSearch } from './scoreSettingsSearch.ts'

const panels = [
  { label: 'Localization', description: 'Language and formats', keywords: ['tax office'] },
  { label: 'Tax', description: 'Rates', keywords: ['vat'] },
  { label: 'Default accounts', description: 'Where tax is posted', keywords: [] },
]

it.each([
  ['', 'Localization, Tax, Default accounts'],
  [' TAX ', 'Tax, Localization, Default accounts'],
  ['tax vat', 'Tax'],
  ['tax language', 'Localization'],
  ['payroll', ''],
])('finds for "%s": %s', (query, found) => {
  expect(
    scoreSettingsSearch(panels, query)
      .map(({ label }) => label)
      .join(', '),
  ).toBe(found)
})
