import { drawPdf, measurePdf, type PdfFile, type Sheets } from './drawPdf.ts'
import { flow } from './flow.ts'
import { defaultFooter, defaultMargin, type PageLine, type Paper, type Words } from './paper.ts'
import { runsOf } from './words.ts'

const look = { size: 8, colour: '#4b5563' }
const lineHeight = 3.8
const edge = 12

/** Writes a paper as PDF with real text, and tells where its parties sign. */
export const writePdf = (paper: Paper): Promise<PdfFile> => drawPdf(paper, drawingOf(paper))

/** How many pages its PDF has, and where each begins: much quicker than writing it. */
export const findPages = (paper: Paper) => measurePdf(paper, drawingOf(paper))

const drawingOf =
  (paper: Paper) =>
  (sheets: Sheets): void => {
    const { margin = defaultMargin, header = {}, footer = defaultFooter } = paper
    const width = sheets.width - 2 * margin
    const place = (line: PageLine) => setPageLine(sheets, line, width, { page: 1, pages: 100 })
    const [head, foot] = [place(header), place(footer)]
    // Below the text: whatever is drawn first lies under the rest.
    const addPage = () => {
      sheets.addPage()
      if (paper.watermark) sheets.watermark(paper.watermark)
    }
    if (paper.watermark) sheets.watermark(paper.watermark)
    // A long header or footer pushes the text away rather than run into it.
    const frame = {
      x: margin,
      width,
      top: Math.max(margin, edge + head.height + 5),
      bottom: sheets.height - Math.max(margin, edge + foot.height + 5),
    }
    flow({ ...sheets, addPage }, paper.blocks, frame, { colour: paper.colour })
    const pages = sheets.pages()
    for (let page = 1; page <= pages; page += 1) {
      sheets.turnTo(page)
      setPageLine(sheets, header, width, { page, pages }).draw(margin, edge)
      const { height, draw } = setPageLine(sheets, footer, width, { page, pages })
      draw(margin, sheets.height - edge - height)
    }
  }

function setPageLine(
  sheets: Sheets,
  line: PageLine,
  width: number,
  numbers: { page: number; pages: number },
) {
  const sides = (['start', 'center', 'end'] as const).flatMap((side) =>
    line[side] ? [{ side, words: line[side] as Words }] : [],
  )
  const share = width / Math.max(1, sides.length) - (sides.length > 1 ? 4 : 0)
  const columns = sides.map(({ side, words }) => ({
    side,
    lines: sheets.setLines(runsOf(words, numbers), share, look),
  }))
  return {
    height: Math.max(0, ...columns.map(({ lines }) => lines.length)) * lineHeight,
    draw(x: number, y: number) {
      for (const { side, lines } of columns) {
        lines.forEach((text, i) => {
          sheets.drawLine(
            { ...text, rightToLeft: false },
            x,
            y + (i + 0.75) * lineHeight,
            width,
            side,
            look,
          )
        })
      }
    },
  }
}
