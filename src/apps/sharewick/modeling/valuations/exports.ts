import { captureElementToPng } from '#core/files/elementImage.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { savePdf } from '#core/papers/savePaper.ts'
import { writeFigure, writeMoment } from '#core/ui/notation.ts'
import { writeCsv } from '#lib/csv.ts'
import { roundTo } from '#lib/number.ts'
import { drawPdf, type Sheets } from '#lib/papers/drawPdf.ts'
import { fileNamePart } from '#lib/text.ts'
import type { FmvDiffRow } from '../../records/fmvRuns.ts'
import { methodologyLabel } from './methodologies.ts'
import type { ShownValuation } from './valuationSeries.ts'

interface FmvDiffReport {
  rows: readonly FmvDiffRow[]
  companyName?: string
  activeFmv?: number
  /** Which valuation the new values come from. */
  valuationLabel?: string
}

const price = (value: number) => roundTo(value, 4).toFixed(4)

function differenceOf({ old_fmv: before, new_fmv: after }: FmvDiffRow) {
  const delta = after - before
  return { delta, percent: `${(before > 0 ? (delta / before) * 100 : 0).toFixed(2)}%` }
}

const diffFileName = (companyName: string | undefined, now: Date) =>
  `fmv-diff-${fileNamePart(companyName ?? '') || 'company'}-${now.toISOString().slice(0, 19).replace(/[:T]/g, '-')}`

export const fmvDiffCsv = (
  { rows, companyName, activeFmv, valuationLabel }: FmvDiffReport,
  generated: string,
): string =>
  writeCsv(
    [
      ['FMV Recalculation Diff Report'],
      ...(companyName ? [['Company', companyName]] : []),
      ...(valuationLabel ? [['Active valuation', valuationLabel]] : []),
      ...(activeFmv ? [['Active FMV / share', price(activeFmv)]] : []),
      ['Generated', generated],
      ['Grants affected', rows.length],
      [],
      ['Grantee', 'Status', 'Shares', 'Old FMV', 'New FMV', 'Delta', 'Delta %'],
      ...rows.map((row) => {
        const { delta, percent } = differenceOf(row)
        return [
          row.recipient_name,
          row.status,
          row.shares_granted,
          price(row.old_fmv),
          price(row.new_fmv),
          price(delta),
          percent,
        ]
      }),
    ],
    { byteOrderMark: true, lineEnd: '\r\n' },
  )

export function downloadFmvDiffCsv(report: FmvDiffReport, now = new Date()): void {
  const csv = fmvDiffCsv(report, writeMoment(now))
  saveTextFile(`${diffFileName(report.companyName, now)}.csv`, csv, 'text/csv;charset=utf-8')
}

/** The report is laid out in points, on US Letter. */
const mm = 25.4 / 72
const margin = 40
const pageWidth = 612
const pageHeight = 792

const columns = [
  { title: 'Grantee', left: 40, width: 170 },
  { title: 'Status', left: 210, width: 60 },
  { title: 'Shares', left: 270, width: 55, right: true },
  { title: 'Old FMV', left: 325, width: 70, right: true },
  { title: 'New FMV', left: 395, width: 70, right: true },
  { title: 'Δ', left: 465, width: 57, right: true },
  { title: 'Δ %', left: 522, width: 50, right: true },
]

const shorten = (text: string, most: number) =>
  text.length > most ? `${text.slice(0, most - 1)}…` : text

function drawDiff(
  sheets: Sheets,
  {
    rows,
    companyName,
    activeFmv,
    valuationLabel,
    currencySymbol = '$',
  }: FmvDiffReport & { currencySymbol?: string },
  generated: string,
): void {
  type Style = Parameters<Sheets['text']>[3]
  const write = (text: string, x: number, y: number, style: Style) =>
    sheets.text(text, x * mm, y * mm, style)
  const rule = (y: number, colour: string) =>
    sheets.rule(margin * mm, y * mm, (pageWidth - margin) * mm, y * mm, { colour })
  const cells = (texts: string[], y: number, styleOf: (column: number) => Style) => {
    for (const [i, { left, width, right }] of columns.entries()) {
      const x = right ? left + width - 4 : left + 4
      write(texts[i]!, x, y, { align: right ? 'end' : 'start', ...styleOf(i) })
    }
  }
  let y = margin
  const header = () => {
    const band = { fill: '#f3f4f6' }
    sheets.box(margin * mm, (y - 12) * mm, (pageWidth - 2 * margin) * mm, 18 * mm, band)
    const titles = columns.map(({ title }) => title)
    cells(titles, y, () => ({ size: 9, bold: true, colour: '#3c3c3c' }))
    y += 12
    rule(y, '#dcdcdc')
    y += 8
  }

  write('FMV Recalculation Diff Report', margin, y, { size: 16, bold: true })
  y += 22
  const lines = [
    companyName && `Company: ${companyName}`,
    valuationLabel && `Active valuation: ${valuationLabel}`,
    activeFmv && `Active FMV / share: ${currencySymbol}${price(activeFmv)}`,
    `Generated: ${generated}`,
    `Grants affected: ${rows.length}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[]
  for (const line of lines) {
    write(line, margin, y, { size: 10, colour: '#5a5a5a' })
    y += 14
  }
  y += 4
  header()
  for (const row of rows) {
    if (y > pageHeight - 64) {
      sheets.addPage()
      y = margin
      header()
    }
    const { delta, percent } = differenceOf(row)
    const texts = [
      row.recipient_name,
      row.status.replaceAll('_', ' '),
      writeFigure(row.shares_granted),
      currencySymbol + price(row.old_fmv),
      currencySymbol + price(row.new_fmv),
      (delta >= 0 ? '+' : '') + price(delta),
      percent,
    ].map((text, i) => shorten(text, i === 0 ? 32 : 18))
    const change = delta >= 0 ? '#16a34a' : '#dc2626'
    // Lower than its line, so that the rule above doesn't cross the letters.
    cells(texts, y + 4, (i) => ({ size: 9, colour: i > 4 ? change : '#1e1e1e' }))
    y += 14
    rule(y - 4, '#f0f0f0')
  }
  const total = sheets.pages()
  for (let page = 1; page <= total; page += 1) {
    sheets.turnTo(page)
    const foot = { size: 8, colour: '#969696' }
    write('Sharewick — FMV Recalculation Diff', margin, pageHeight - 20, foot)
    const number = `Page ${page} of ${total}`
    write(number, pageWidth - margin, pageHeight - 20, { ...foot, align: 'end' })
  }
}

export async function downloadFmvDiffPdf(
  report: FmvDiffReport & { currencySymbol?: string },
  now = new Date(),
): Promise<void> {
  const pdf = await drawPdf(
    { title: 'FMV Recalculation Diff Report', size: 'letter', face: 'sans' },
    (sheets) => drawDiff(sheets, report, writeMoment(now)),
  )
  savePdf(`${diffFileName(report.companyName, now)}.pdf`, pdf)
}

const underscored = (companyName: string | undefined) =>
  companyName?.replaceAll(' ', '_') || 'company'

export const valuationHistoryCsv = (valuations: readonly ShownValuation[]): string =>
  writeCsv(
    [
      [
        'Date',
        'FMV per share',
        'Methodology',
        'Appraiser',
        'Equity value',
        'Expiry',
        'Safe harbor',
        'Active',
        'Report URL',
      ],
      ...valuations.map((valuation) => [
        valuation.valuation_date,
        valuation.fmv_per_share,
        methodologyLabel(valuation.methodology),
        valuation.valuation_firm,
        valuation.total_equity_value,
        valuation.expiry_date,
        valuation.sh.label,
        valuation.is_active ? 'yes' : 'no',
        valuation.report_url,
      ]),
    ],
    { byteOrderMark: true, quoteAll: true },
  )

export function exportValuationHistoryCsv(
  valuations: readonly ShownValuation[],
  companyName: string | undefined,
): void {
  const name = `${underscored(companyName)}_valuation_history.csv`
  saveTextFile(name, valuationHistoryCsv(valuations), 'text/csv;charset=utf-8;')
}

export async function exportValuationTimelinePng(
  panel: HTMLElement,
  companyName: string | undefined,
): Promise<void> {
  const canvas = await captureElementToPng(panel, {
    pixelRatio: 2,
    backgroundColor: 'transparent',
    padding: 0,
  })
  const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  if (picture) saveFile(`${underscored(companyName)}_valuation_history.png`, picture)
}
