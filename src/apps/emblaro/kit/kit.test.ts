/*
 * Checks the colour simulation and the font style sheet against exact strings, so a change in
 * rounding, spacing or line order shows up here.
 */
import { expect, it } from 'vitest'
import { simulateColorVision } from './colorVision.ts'
import { fontPairingCss } from './fontPairings.ts'

// White and black must come through unchanged, and an unknown type must give undefined instead of
// a colour.
it.each([
  ['#ff0000', 'achromatopsia', '#4c4c4c'],
  ['#0000ff', 'protanopia', '#0000c1'],
  ['#ffffff', 'tritanopia', '#ffffff'],
  ['#000000', 'deuteranopia', '#000000'],
  ['#ff0000', 'other', undefined],
])('sees %s with %s as %s', (hex, type, seen) => {
  expect(simulateColorVision(hex, type)).toBe(seen)
})

it('writes the style sheet of a pair of fonts', () => {
  const css = fontPairingCss({
    mood: 'Elegant',
    display: 'Playfair Display',
    body: 'Inter',
    cssDisplay: '"Playfair Display", serif',
    cssBody: 'Inter, sans-serif',
  })
  const lines = css.split('\n')
  // The count includes the two blank lines, and the indexes below rely on that order.
  expect(lines).toHaveLength(10)
  expect(lines[1]).toBe(
    "@import url('https://fonts.googleapis.com/css2?family=Playfair+Display:wght@400;600;700&family=Inter:wght@300;400;500&display=swap');",
  )
  expect(lines[4]).toBe('  --font-display: "Playfair Display", serif;')
  expect(lines.at(-1)).toBe('body, p, span { font-family: var(--font-body); }')
})
