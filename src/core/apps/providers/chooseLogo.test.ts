import { expect, test, vi } from 'vitest'
import { isKnownLogo } from './localBrandLogos.ts'
import { chooseLogo } from './ProviderLogo.tsx'

const fetched = new Map([
  ['anthropic.com', 'https://cdn.example/fetched.png'],
  ['notion.com', 'https://cdn.example/unused.png'],
])
const chosen = new Map([
  ['Orvane', 'https://cdn.example/not-ours.png'],
  ['Meta', 'https://cdn.example/chosen.png'],
  ['Acme', 'https://cdn.example/acme.png'],
  ['Anthropic', 'javascript:alert(1)'],
  ['Mistral', 'http://cdn.example/plain.png'],
])

test.each([
  ['the file that comes with the page', 'Orvane', /orvane\.svg|^data:image/],
  ['what the workspace chose', 'Meta', /chosen\.png$/],
  ['a choice for a name we do not know', 'Acme', /acme\.png$/],
  ['the fetched icon, when the choice is no picture', 'Anthropic', /fetched\.png$/],
  [
    'the logo that comes along, when the choice is not safe to load',
    'Mistral',
    /^\/logos\/mistral/,
  ],
  ['the site of an outside tool without one', 'Carta', /domain=carta\.com&sz=64$/],
])('%s', (_, provider, logo) => expect(chooseLogo(provider, chosen, fetched)).toMatch(logo))

test('a stored copy of the logo that comes along is turned in the dark like it', () => {
  expect(isKnownLogo('OpenAI', chooseLogo('OpenAI', new Map(), undefined))).toBe(true)
  expect(isKnownLogo('OpenAI', 'https://x/brand-logos/w/openai--known.svg?v=1')).toBe(true)
  expect(isKnownLogo('OpenAI', 'https://x/brand-logos/w/openai.svg?v=1')).toBe(false)
})

test('nothing for a name that nobody knows', () => {
  expect(chooseLogo('Nobody', chosen, undefined)).toBeUndefined()
})

test('a stored logo lies with the backend, whatever its address was then', () => {
  vi.stubGlobal('__SHAREWICK__', { url: 'http://office:5000' })
  const path = '/storage/v1/object/public/brand-logos/w/meta.png?v=1'
  const stored = new Map([['Meta', `http://127.0.0.1:4321${path}`]])
  expect(chooseLogo('Meta', stored, undefined)).toBe(`http://office:5000${path}`)
  vi.unstubAllGlobals()
})
