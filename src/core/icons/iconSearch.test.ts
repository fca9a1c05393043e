import { expect, it } from 'vitest'
import { findSimilarIcons, getIconVariants, resolveIconStyle } from './iconNames.ts'
import { findIcons, matchesStyle } from './iconSearch.ts'
import { parseStoredIconRef } from './storedIcons.ts'

it.each([
  ['mdi:home', 'outline', false, 'mdi:home-outline'],
  ['mdi:home-outline', 'solid', false, 'mdi:home'],
  ['ph:house-fill', 'outline', false, 'ph:house-light'],
  ['tabler:home', 'duotone', false, 'tabler:home-duotone'],
  ['ph:house', 'auto', true, 'ph:house-fill'],
  ['mdi:home', 'auto', true, 'mdi:home'],
  ['ri:home-line', 'auto', false, 'ri:home-line'],
] as const)('draws %s as %s, filled %s: %s', (name, style, filled, drawn) => {
  expect(resolveIconStyle(name, style, filled)).toBe(drawn)
})

it('knows the variants of an icon, and what looks alike', () => {
  expect(getIconVariants('mdi:home-outline')).toEqual({
    base: 'mdi:home',
    variants: [
      { name: 'Outline', icon: 'mdi:home-outline' },
      { name: 'Solid', icon: 'mdi:home' },
    ],
  })
  const candidates = ['mdi:home', 'ph:house-fill', 'ph:house-fill', 'mdi:cat', 'mdi:home-city']
  expect(findSimilarIcons('mdi:home', candidates)).toEqual(['ph:house-fill', 'mdi:home-city'])
  expect(
    findSimilarIcons(
      'mdi:home',
      Array.from({ length: 20 }, (_, at) => `ri:home-${at}`),
    ),
  ).toHaveLength(8)
})

it('finds what is called so first', () => {
  const names = ['mdi:smart-home', 'mdi:chome', 'ph:home-fill', 'ph:home', 'home:x', 'ph:cat']
  expect(findIcons(names, ' Home ')).toEqual([
    'ph:home',
    'ph:home-fill',
    'mdi:smart-home',
    'mdi:chome',
    'home:x',
  ])
  const styles = ['mdi:home', 'mdi:home-outline', 'ph:house', 'ph:house-fill', 'ph:house-duotone']
  expect(styles.filter((name) => matchesStyle(name, 'outline'))).toEqual([
    'mdi:home-outline',
    'ph:house',
  ])
})

it.each([
  ['ws1/glyphen/logos/a.png?v=17', 'logos/a.png'],
  ['https://orvane-hub.s3.eu-west-1.amazonaws.com/ws1/glyphen/a.png', 'a.png'],
  ['https://files.example.com/ws1/glyphen/a.png', 'a.png'],
  ['https://files.example.com/ws1/glyphen/a.png?X-Amz-Signature=1', undefined],
  ['ws1/avatars/a.png', undefined],
  ['ws1/glyphen', undefined],
  ['data:image/png,ws1/glyphen/a', undefined],
  ['👍', undefined],
])('reads the stored icon %s', (value, shortKey) => {
  expect(parseStoredIconRef(value)?.shortKey).toBe(shortKey)
})
