/*
 * Builds slide elements from a box and a few values; what comes out has no id yet. The makers pass
 * through one helper that fills in the fields they share, and differ in what they put into content
 * and style. Two functions work on finished elements: one sizes a table by its cells and dresses
 * it in the deck's colours and font, the other moves an element to the middle of the slide.
 */
import { type NewElement, slideHeight, slideWidth, type Values } from './slide.ts'
import type { DeckTheme } from './theme.ts'

interface TextOptions {
  level?: 'h1' | 'h2' | 'p'
  bold?: boolean
  align?: 'left' | 'center' | 'right'
  color?: string
}

/**
 * Content takes what is shown and style how it looks. Keep to that split: refitting, for one,
 * reads the words from content and the letter size from style.
 */
const element = (
  type: string,
  [x, y, width, height]: readonly [number, number, number, number],
  content: Values,
  style: Values,
): NewElement => ({ type, x, y, width, height, rotation: 0, locked: false, content, style })

export const makeTextElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  text: string,
  fontSize: number,
  { level = 'p', bold, align = 'left', color = '#0F172A' }: TextOptions = {},
): NewElement =>
  element(
    'text',
    [x, y, width, height],
    { text, level },
    { fontSize, fontWeight: bold ? 'bold' : 'normal', textAlign: align, color },
  )

export const makeShapeElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  fill: string,
  { borderRadius = 0, opacity = 1 }: { borderRadius?: number; opacity?: number } = {},
): NewElement => element('shape', [x, y, width, height], {}, { fill, borderRadius, opacity })

export const makePlaceholderElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  label: string,
): NewElement => element('placeholder', [x, y, width, height], { label }, {})

export const makeChartElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  chartType: string,
  labels: readonly string[],
  values: readonly number[],
  color: string,
): NewElement =>
  element(
    'chart',
    [x, y, width, height],
    { chartType, data: { labels, datasets: [{ label: 'Series 1', values, color }] } },
    {},
  )

export const makeTableElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  rows: readonly (readonly string[])[],
  headerBg: string,
): NewElement =>
  element(
    'table',
    [x, y, width, height],
    { rows, headerRow: true },
    { headerBg, borderColor: '#e2e8f0', cellPadding: 10, fontSize: 16 },
  )

/** A table in the look of the deck, as large as its cells want. */
export function tableOf(
  cells: readonly (readonly string[])[],
  { colors, fonts }: Pick<DeckTheme, 'colors' | 'fonts'>,
): NewElement {
  // The longest row sets the number of columns; shorter rows are filled up with empty cells, so
  // that the table is a full rectangle.
  const columns = Math.max(...cells.map((row) => row.length))
  const rows = cells.map((row) => Array.from({ length: columns }, (_, i) => row[i] ?? ''))
  // Three columns and four rows give 780 by 288. From seven columns or thirteen rows on, the
  // limits of 1600 and 900 hold.
  const size = [Math.min(1600, columns * 260), Math.min(900, rows.length * 72)] as const
  const table = makeTableElement(0, 0, ...size, rows, colors.primary)
  // The maker's style is spread first, so 24 replaces its 16 while header colour, border and
  // padding stay.
  return {
    ...table,
    style: { ...table.style, fontSize: 24, color: colors.text, fontFamily: fonts.body },
  }
}

export const makeCodeElement = (
  x: number,
  y: number,
  width: number,
  height: number,
  code: string,
  language: string,
): NewElement =>
  element('code', [x, y, width, height], { code, language }, { theme: 'dark', fontSize: 16 })

export const makeIconElement = (
  x: number,
  y: number,
  size: number,
  iconName: string,
  iconColor: string,
): NewElement => element('icon', [x, y, size, size], { iconName, iconColor }, { opacity: 1 })

/** In the middle of the slide, a little beside what was put there before. */
export const centred = (element: NewElement, count: number): NewElement => ({
  ...element,
  x: Math.round((slideWidth - element.width) / 2 + (count % 6) * 24),
  y: Math.round((slideHeight - element.height) / 2 + (count % 6) * 24),
})
