import { toBase64 } from '#lib/base64.ts'
import { costOf } from '#lib/fraction.ts'
import type { ExerciseTaxEstimate } from '#lib/grants/exerciseTax.ts'
import { fileNamePart } from '#lib/text.ts'
import type { Equity } from '../frame/EquityProvider.tsx'
import type { OptionGrant } from '../records/grants.ts'
import { estimateLines, estimateNotes } from './estimateLines.ts'
import type { ExerciseRequest } from './exerciseRequests.ts'

interface ExerciseDocument {
  company: string
  request: ExerciseRequest
  grant: OptionGrant
  estimate: ExerciseTaxEstimate
  format: Equity['format']
  /** Prices per share are often less than a cent. */
  formatPrice: (price: number) => string
}

const left = 20
const right = 190

/** The fonts that every PDF reader brings lack most letters beyond Western European ones. */
async function openDocument() {
  const [{ jsPDF }, regular, bold] = await Promise.all([
    import('jspdf'),
    import('pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf?url'),
    import('pdfjs-dist/standard_fonts/LiberationSans-Bold.ttf?url'),
  ])
  const page = new jsPDF()
  const fonts = { normal: regular.default, bold: bold.default }
  for (const [style, url] of Object.entries(fonts)) {
    const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer())
    page.addFileToVFS(`${style}.ttf`, toBase64(bytes))
    page.addFont(`${style}.ttf`, 'Liberation', style)
  }
  return page
}

/** The record of an approved exercise, with its estimate, for the holder's files. */
export async function exportExercisePdf({
  company,
  request,
  grant,
  estimate,
  format,
  formatPrice,
}: ExerciseDocument): Promise<void> {
  const page = await openDocument()
  let y = 28

  const write = (text: string, { size = 10, bold = false, grey = false } = {}) => {
    page.setFont('Liberation', bold ? 'bold' : 'normal').setFontSize(size)
    page.setTextColor(grey ? 110 : 20)
    const lines: string[] = page.splitTextToSize(text, right - left)
    page.text(lines, left, y)
    y += lines.length * size * 0.45 + 2
  }
  const row = (label: string, text: string, isTotal = false) => {
    if (isTotal) page.setDrawColor(200).line(left, y - 4.5, right, y - 4.5)
    page.setFont('Liberation', isTotal ? 'bold' : 'normal').setFontSize(10)
    page.setTextColor(20)
    page.text(label, left, y)
    page.text(text, right, y, { align: 'right' })
    y += 7
  }

  write('Option exercise', { size: 18, bold: true })
  write(company, { size: 11, grey: true })
  y += 6
  const strike = request.strike_price_at_request
  row('Holder', grant.recipient_name)
  row(
    'Grant',
    `${(grant.grant_type ?? 'iso').toUpperCase()}, ${format.formatDate(grant.grant_date)}`,
  )
  row('Options exercised', format.formatNumber(request.shares))
  row('Strike price per share', formatPrice(strike))
  row('Fair value per share', formatPrice(request.fmv_at_request))
  row('Price of the shares', format.formatCurrency(costOf(request.shares, strike)))
  row('Payment', request.payment_method.replaceAll('_', ' '))
  row('Requested', format.formatDate(request.requested_at))
  if (request.decided_at) row('Approved', format.formatDate(request.decided_at))

  y += 8
  write('Tax estimate', { size: 13, bold: true })
  y += 3
  for (const line of estimateLines(estimate, format)) {
    row(line.label, line.text, line.isTotal)
  }
  y += 4
  for (const note of estimateNotes(estimate)) write(note, { size: 8.5, grey: true })

  page.save(
    `exercise-${fileNamePart(grant.recipient_name)}-${request.requested_at.slice(0, 10)}.pdf`,
  )
}
