/*
 * Checks that a cover is rendered just for addresses under the storage path of the configured own
 * host.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { Cover } from './Cover.tsx'

afterEach(() => vi.unstubAllGlobals())

it('asks nobody else for the picture of a template', () => {
  vi.stubGlobal('__SHAREWICK__', { url: 'https://own.example' })
  const shows = (address: string | null) => Cover({ address }) !== null
  expect(shows('https://own.example/storage/v1/object/public/covers/a.png')).toBe(true)
  // The own address is a plain prefix of this one; the slash after the host tells them apart.
  expect(shows('https://own.example.spy.example/storage/a.png')).toBe(false)
  expect(shows('https://spy.example/who.png')).toBe(false)
  expect(shows(null)).toBe(false)
})
