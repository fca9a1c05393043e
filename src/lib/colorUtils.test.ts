import { expect, it } from 'vitest'
import {
  contrastRatio,
  generateShades,
  hexToHslString,
  hslStringToHex,
  meetsContrast,
} from './colorUtils.ts'

it.each([
  ['#3B82F6', '217 91% 60%', '#3c83f6'],
  ['fff', '0 0% 100%', '#ffffff'],
  ['#00000080', '0 0% 0%', '#000000'],
  ['#ff0000', '0 100% 50%', '#ff0000'],
  ['#808080', '0 0% 50%', '#808080'],
])('writes %s as %s', (hex, triple, back) => {
  expect(hexToHslString(hex)).toBe(triple)
  expect(hslStringToHex(triple)).toBe(back)
})

it('reads a wrapped colour, and black from half a one', () => {
  expect(hslStringToHex('hsl(0, 100%, 50%)')).toBe('#ff0000')
  expect(hslStringToHex('360 100% 50%')).toBe('#ff0000')
  expect(hslStringToHex('12 40%')).toBe('#000000')
})

it('makes shades of a hue', () => {
  const of = (triple: string, ...steps: (50 | 100 | 200 | 500 | 900 | 950)[]) =>
    steps.map((step) => generateShades(triple)[step])
  expect(of('217 91% 60%', 50, 500, 950)).toEqual(['217 96% 97%', '217 91% 50%', '217 81% 10%'])
  expect(of('217 98% 60%', 50, 100, 200)).toEqual(['217 100% 97%', '217 100% 94%', '217 98% 86%'])
  expect(of('217 3% 60%', 900, 950)).toEqual(['217 0% 18%', '217 0% 10%'])
  expect(generateShades('217 91%')).toEqual({})
})

it('tells what can be read', () => {
  expect(contrastRatio('0 0% 0%', '0 0% 100%')).toBeCloseTo(21)
  expect(contrastRatio('9 9% 9%', '9 9% 9%')).toBe(1)
  expect(meetsContrast('0 0% 100%', '0 0% 46%')).toBe(true)
  expect(meetsContrast('0 0% 100%', '0 0% 46%', 'AAA')).toBe(false)
})
