/*
 * Writes a one-slide file, gives it a theme with withTheme and reads it back with readPptx, so
 * that both directions are checked together.
 */
import PptxGenJS from 'pptxgenjs'
import { expect, it } from 'vitest'
import { readPptx } from '#lib/slides/readPptx.ts'
import { withTheme } from './pptxTheme.ts'

it('takes colours and fonts along in a PowerPoint file, and finds them there again', async () => {
  const file = new PptxGenJS()
  file.addSlide().addText('Hello', { x: 1, y: 1, w: 3, h: 1 })
  const theme = {
    colors: {
      primary: '#be185d',
      secondary: '#831843',
      accent: '#f59e0b',
      background: '#fffbfd',
      text: '#2a0e1b',
    },
    fonts: { heading: 'Poppins', body: 'Nunito "& <Co>' },
  }
  const bytes = withTheme((await file.write({ outputType: 'uint8array' })) as Uint8Array, theme)
  const read = readPptx(bytes)
  expect(read.slides[0]!.elements[0]!.content.text).toBe('Hello')
  // Quote, ampersand and angle brackets are dropped from the font name, which leaves two spaces
  // between its words.
  expect(read.theme).toEqual({ ...theme, fonts: { heading: 'Poppins', body: 'Nunito  Co' } })
})
