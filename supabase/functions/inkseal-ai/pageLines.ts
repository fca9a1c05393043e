// Registers the reader, which would otherwise look for a second file beside this one.
import 'pdfjs-dist/legacy/build/pdf.worker.mjs'
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { storedPlace } from '#lib/signing/places.ts'

/** The end of a long contract has the signatures; its middle is seldom filled in. */
const firstPages = 15
const lastPages = 15

interface FileLines {
  pageCount: number
  /** Each page's texts with the places where they begin, in the units that fields are stored in. */
  text: string
  /** Pages in the middle of a long one. */
  skipped?: { from: number; to: number }
}

/** What stands where in a PDF. */
export async function pageLines(data: Uint8Array): Promise<FileLines> {
  const reading = getDocument({ data, verbosity: VerbosityLevel.ERRORS })
  try {
    const pdf = await reading.promise
    const pages: string[] = []
    for (let number = 1; number <= pdf.numPages; number++) {
      if (number > firstPages && number <= pdf.numPages - lastPages) continue
      const page = await pdf.getPage(number)
      const viewport = page.getViewport({ scale: 1 })
      const { items } = await page.getTextContent()
      const lines = items.flatMap((item) => {
        if (!('str' in item) || !item.str.trim()) return []
        const [left = 0, base = 0] = viewport.convertToViewportPoint(
          item.transform[4],
          item.transform[5],
        ) as number[]
        const { width, height } = item
        const { x, y } = storedPlace(viewport, { x: left, y: base - height, width, height })
        return `${Math.round(x)},${Math.round(y)} ${item.str.trim()}`
      })
      pages.push(`Page ${number}\n${lines.join('\n')}`)
      page.cleanup()
    }
    const { numPages: pageCount } = pdf
    return {
      pageCount,
      text: pages.join('\n\n'),
      ...(pages.length < pageCount && {
        skipped: { from: firstPages + 1, to: pageCount - lastPages },
      }),
    }
  } finally {
    await reading.destroy()
  }
}
