import { savePdf } from '#core/papers/savePaper.ts'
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
const ink = '#141414'
const grey = '#6e6e6e'

/** The record of an approved exercise, with its estimate, for the holder's files. */
export async function exportExercisePdf({
  company,
  request,
  grant,
  estimate,
  format,
  formatPrice,
}: ExerciseDocument): Promise<void> {
  const { drawPdf } = await import('#lib/papers/drawPdf.ts')
  const pdf = await drawPdf({ title: 'Option exercise', size: 'a4', face: 'sans' }, (sheets) => {
    let y = 28
    const write = (text: string, { size = 10, bold = false, colour = ink } = {}) => {
      for (const line of sheets.setLines(text, right - left, { size, bold })) {
        sheets.drawLine(line, left, y, right - left, 'start', { size, bold, colour })
        y += size * 0.45
      }
      y += 2
    }
    const row = (label: string, text: string, isTotal = false) => {
      if (isTotal) sheets.rule(left, y - 4.5, right, y - 4.5, { colour: '#c8c8c8' })
      const look = { size: 10, bold: isTotal, colour: ink }
      sheets.text(label, left, y, look)
      sheets.text(text, right, y, { ...look, align: 'end' })
      y += 7
    }

    write('Option exercise', { size: 18, bold: true })
    write(company, { size: 11, colour: grey })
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
    row('Requested', format.formatDate(request.exercise_date))
    if (request.decided_at) row('Approved', format.formatDate(request.decided_at))

    y += 8
    write('Tax estimate', { size: 13, bold: true })
    y += 3
    for (const line of estimateLines(estimate, format)) {
      row(line.label, line.text, line.isTotal)
    }
    y += 4
    for (const note of estimateNotes(estimate)) write(note, { size: 8.5, colour: grey })
  })
  const name = fileNamePart(grant.recipient_name)
  savePdf(`exercise-${name}-${request.requested_at.slice(0, 10)}.pdf`, pdf)
}
