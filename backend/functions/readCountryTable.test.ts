import { expect, it } from 'vitest'
import { countryOf } from '#functions/_shared/mail/countryOf.ts'
import { readCountryTable } from './readCountryTable.ts'

it('knows the country of a public address, and of no other', async () => {
  globalThis.readCountryTable = readCountryTable
  const from = (address: string) =>
    countryOf(new Request('http://x.example', { headers: { 'x-forwarded-for': address } }))
  expect(await Promise.all(['8.8.8.8', '2a00:1450::1', '127.0.0.1', 'nonsense'].map(from))).toEqual(
    ['US', 'IE', '', ''],
  )
})
