/*
 * Checks the pure helpers without a backend: parsing, grouping and the choice of accent.
 */
import { expect, it } from 'vitest'
import { readDomains } from './readDomain.ts'
import { accentOf, inGroups } from './retrivoBrands.ts'

it('reads domains from whatever was pasted, each once', () => {
  expect(readDomains('https://www.Acme.com/about, acme.com\nbeta.io; nonsense 127.0.0.1')).toEqual({
    domains: ['acme.com', 'beta.io'],
    unread: ['nonsense', '127.0.0.1'],
  })
})

it('sends ten at a time, in order', () => {
  const domains = Array.from({ length: 25 }, (_, at) => `${at}.com`)
  expect(inGroups(domains).map((group) => group.length)).toEqual([10, 10, 5])
  expect(inGroups(domains).flat()).toEqual(domains)
})

it('knows a brand by its dark colour, then by its accent', () => {
  // The dark colour stands last, so picking simply the first would fail.
  const [light, accent, dark] = ['light', 'accent', 'dark'].map((type) => ({
    hex: `#${type}`,
    type,
  }))
  expect(accentOf([light!, accent!, dark!])).toBe('#dark')
  expect(accentOf([light!, accent!])).toBe('#accent')
  expect(accentOf([light!])).toBe('#light')
  // No colours give undefined, not an error.
  expect(accentOf([])).toBeUndefined()
})
