import { captureElementToPng } from '#core/files/elementImage.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { fileNamePart } from '#lib/text.ts'

/** In millimetres. A page may be no longer than this. */
const pageWidth = 210
const longestPage = 5000
/** In pixels. No browser draws more in one picture. */
const mostPixels = 30_000

/** "summary-kites-2025-03-01.pdf" */
export const summaryFileName = (title: string, now: Date): string =>
  `summary-${fileNamePart(title) || 'form'}-${now.toISOString().slice(0, 10)}.pdf`

/** How large the picture of a summary stands on its page: a very long one is narrower than the page. */
export function pageFor(width: number, height: number) {
  const tall = (height * pageWidth) / width
  const scale = Math.min(1, longestPage / tall)
  return { width: pageWidth * scale, height: tall * scale }
}

/** The summary as it stands on the screen, on one page as long as it is. */
export async function exportSummaryPdf(area: HTMLElement, title: string): Promise<void> {
  // Cards are filled in once somebody comes to them.
  for (const card of area.querySelectorAll(':scope > div:not([data-summary])')) {
    card.scrollIntoView()
    await new Promise((done) => setTimeout(done, 60))
  }
  for (let tries = 0; tries < 100; tries += 1) {
    await new Promise((done) => setTimeout(done, 200))
    if (!area.querySelector('.animate-shimmer')) break
  }
  area.scrollIntoView()
  const [{ jsPDF }, picture] = await Promise.all([
    import('jspdf'),
    captureElementToPng(area, {
      pixelRatio: Math.min(2, mostPixels / area.scrollHeight),
      backgroundColor: '#ffffff',
      padding: 0,
      forceLight: true,
    }),
  ])
  const { width, height } = pageFor(picture.width, picture.height)
  const orientation = height < pageWidth ? 'landscape' : 'portrait'
  const pdf = new jsPDF({ unit: 'mm', format: [pageWidth, height], orientation })
  pdf.addImage(picture, 'PNG', 0, 0, width, height, undefined, 'FAST')
  saveFile(summaryFileName(title, new Date()), pdf.output('blob'))
}
