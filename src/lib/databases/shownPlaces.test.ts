import { expect, it } from 'vitest'
import type { PropertyRecord } from './sheetChange.ts'
import { withShownPlaces } from './shownPlaces.ts'

it.each([
  ['a first fraction', {}, 3.75, { decimalPlaces: 2, placesFollow: true }],
  ['a longer one', { decimalPlaces: 1, placesFollow: true }, 12.55, { decimalPlaces: 2 }],
  ['a whole number', {}, 4, undefined],
  ['chosen places', { decimalPlaces: 0 }, 3.75, undefined],
  ['money', { format: 'currency' }, 3.755, undefined],
])('shows a typed number whole: %s', (_, options, value, expected) => {
  const price = { id: 'price', name: 'Price', type: 'number', options } as PropertyRecord
  const change = withShownPlaces({ cells: new Map([['row', { price: value }]]) }, [price])
  const patch = change.properties?.price?.options
  if (expected) expect(patch).toMatchObject(expected)
  else expect(patch).toBeUndefined()
})
