/*
 * Checks the two texts that go along with the icons, from hand-made entries: which categories each
 * text takes in, how the paths are built, and what comes out when no entry fits.
 */
import { expect, it } from 'vitest'
import { type FaviconSize, headTagsOf, manifestOf } from './faviconSizes.ts'

const entry = (category: FaviconSize['category'], name: string, size: number): FaviconSize => ({
  category,
  name,
  size,
  description: '',
})

it('tells a website of its icons', () => {
  // The first two share name and size, so in the manifest only the purpose can tell them apart.
  const entries = [
    entry('pwa', 'icon', 512),
    entry('android', 'icon', 512),
    entry('apple', 'touch', 180),
    entry('favicon', 'tab', 16),
    entry('og', 'og-image', 1200),
  ]
  const icon = { src: '/icon-512x512.png', sizes: '512x512', type: 'image/png' }
  expect(JSON.parse(manifestOf(entries))).toEqual({
    icons: [{ ...icon, purpose: 'maskable' }, icon],
  })
  expect(headTagsOf(entries)).toBe(
    '<link rel="apple-touch-icon" sizes="180x180" href="/touch-180x180.png">\n' +
      '<link rel="icon" type="image/png" sizes="16x16" href="/tab-16x16.png">',
  )
  // Og pictures belong to neither text: the manifest stays valid JSON with an empty list.
  expect(manifestOf([entry('og', 'og-image', 1200)])).toBe('{\n  "icons": []\n}')
  expect(headTagsOf([entry('og', 'og-image', 1200)])).toBe('')
})
