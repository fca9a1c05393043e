// @vitest-environment jsdom
import { expect, it } from 'vitest'
import {
  addPreset,
  colorPresets,
  hexToHsl,
  hslToHex,
  isValidHex,
  normalizeHex,
  renamePreset,
} from './pickerColors.ts'

it('takes colours of three and six digits', () => {
  expect(['#ABC', 'abc', '#abcdef', 'ABCDEF'].every(isValidHex)).toBe(true)
  expect(['#abcd', '#abcdeg', '##abc', ''].some(isValidHex)).toBe(false)
  expect(['#abc', 'abc'].map(normalizeHex)).toEqual(['#AABBCC', '#AABBCC'])
})

it('turns colours into hue, saturation and lightness, and back', () => {
  expect(hslToHex(0, 100, 50)).toBe('#FF0000')
  expect(hslToHex(hexToHsl('#FF0001').h, 100, 50)).toBe('#FF0000')
  expect(hslToHex(120, 100, 25)).toBe('#008000')
  expect(hslToHex(300, 0, 50)).toBe('#808080')
  expect(hexToHsl('#3B82F6')).toEqual({ h: 217, s: 91, l: 60 })
  expect(hexToHsl('#fff')).toEqual({ h: 0, s: 0, l: 0 })
})

it('keeps twenty colours, each once', () => {
  expect(addPreset(' ', '#ABCDEF')).toMatchObject({ name: '#ABCDEF', hex: '#abcdef' })
  addPreset('Again', '#abCDef')
  expect(colorPresets.get()).toHaveLength(1)
  renamePreset(colorPresets.get()[0]!.id, '  ')
  expect(colorPresets.get()[0]!.name).toBe('#abcdef')
  for (let at = 10; at < 30; at++) addPreset('', `#0000${at}`)
  expect(colorPresets.get()).toHaveLength(20)
  expect(colorPresets.get().at(-1)?.hex).toBe('#000010')
})
