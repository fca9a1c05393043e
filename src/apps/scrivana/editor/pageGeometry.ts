import { optionsOf } from '#lib/optionsOf.ts'
import type { PageSetup } from '../records/documents.ts'

/** Sizes of paper at 96 pixels an inch, as wide as the page on screen gets and as tall as it is at least. */
const pageSizes: Record<string, { label: string; width: number; height: number }> = {
  a4: { label: 'A4', width: 794, height: 1123 },
  letter: { label: 'Letter', width: 816, height: 1056 },
  legal: { label: 'Legal', width: 816, height: 1344 },
}

/** The room around the text on screen, in pixels; `documentPage` has it for paper. */
const margins: Record<string, { label: string; pixels: number }> = {
  normal: { label: 'Normal', pixels: 96 },
  narrow: { label: 'Narrow', pixels: 48 },
  wide: { label: 'Wide', pixels: 144 },
}

/** Between two pages on screen. */
export const pageGap = 24

export const pageSizeOptions = optionsOf(pageSizes)
export const marginOptions = optionsOf(margins)

export const pageGeometry = ({
  page_size,
  margin_size,
}: Pick<PageSetup, 'page_size' | 'margin_size'>) => ({
  ...(pageSizes[page_size] ?? pageSizes.a4!),
  margin: margins[margin_size] ?? margins.normal!,
})

export const watermarks = [
  { value: '', label: 'No Watermark' },
  { value: 'DRAFT', label: 'Draft' },
  { value: 'CONFIDENTIAL', label: 'Confidential' },
  { value: 'SAMPLE', label: 'Sample' },
  { value: 'DO NOT COPY', label: 'Do Not Copy' },
]
