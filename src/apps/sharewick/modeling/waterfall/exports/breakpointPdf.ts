import { savePdf } from '#core/papers/savePaper.ts'
import { writeMoment } from '#core/ui/notation.ts'
import { roundTo } from '#lib/number.ts'
import { drawPdf, type Sheets } from '#lib/papers/drawPdf.ts'
import {
  type BreakpointExport,
  eventLabel,
  fileStem,
  payoutsAtBreakpoints,
  utcDay,
  wholeMoney,
} from './breakpointFile.ts'

interface BreakpointPdf extends BreakpointExport {
  currencySymbol?: string
  locale?: string
}

interface HolderRow {
  exitValue: number
  trigger: string
  event: string
  payout: number
  pctOfExit: number
  returnMultiple: number
}

interface HolderGroup {
  name: string
  type: string
  rows: HolderRow[]
}

const left = 14
const bottom = 283
const grey = '#6e6e6e'

const columns = [
  { head: 'Exit', x: 14 },
  { head: 'Trigger Class', x: 46 },
  { head: 'Event', x: 84 },
  { head: 'Payout', x: 129, align: 'end' },
  { head: '% Exit', x: 159, align: 'end' },
  { head: '× Return', x: 184, align: 'end' },
] as const

const largest = ({ rows }: HolderGroup) =>
  rows.reduce((most, { payout }) => Math.max(most, payout), 0)

/** What each holder gets at every breakpoint, those with the largest payouts first. */
function groupByHolder(input: BreakpointExport): HolderGroup[] {
  const groups = new Map<string, HolderGroup>(
    input.holders.map(({ id, name, type }) => [id, { name, type, rows: [] }]),
  )
  for (const [breakpoint, { shareholderPayouts }] of payoutsAtBreakpoints(input)) {
    for (const { id, name, payout, pctOfExit, returnMultiple = 0 } of shareholderPayouts) {
      const group = groups.get(id) ?? groups.get(name)
      group?.rows.push({
        exitValue: breakpoint.exitValue,
        trigger: breakpoint.className,
        event: eventLabel(breakpoint.event),
        payout,
        pctOfExit,
        returnMultiple,
      })
    }
  }
  return [...groups.values()]
    .filter(({ rows }) => rows.length > 0)
    .sort((a, b) => largest(b) - largest(a))
}

export async function exportBreakpointsByShareholderPdf(input: BreakpointPdf): Promise<void> {
  const { companyName, breakpoints, holders, currencySymbol = '$', locale } = input
  const stem = `${fileStem(companyName)}_Breakpoints_by-shareholder`
  const title = `${companyName} — Breakpoints by Shareholder`
  const made = `Generated ${writeMoment(new Date())} · ${breakpoints.length} breakpoints · ${holders.length} shareholders`
  const groups = groupByHolder(input)
  const money = (amount: number) => wholeMoney(amount, currencySymbol, locale)

  const pdf = await drawPdf({ title, size: 'a4', face: 'sans' }, (sheets) => {
    fitText(sheets, title, 14, 16)
    sheets.text(made, left, 20, { size: 9, colour: grey })
    let y = 26
    if (breakpoints.length === 0) {
      sheets.text('No breakpoints found for this preference stack.', left, y + 10, { size: 10 })
      return
    }
    /** Begins a new page where this much doesn't fit any more. */
    const makeRoom = (height: number) => {
      if (y + height <= bottom) return
      sheets.addPage()
      y = left
    }

    for (const { name, type, rows } of groups) {
      makeRoom(20)
      const width = fitText(sheets, name, y, 11, 160)
      sheets.text(`(${type})`, left + width + 2, y, { size: 8, colour: grey })
      y += 5
      sheets.box(13, y - 4, 184, 6, { fill: '#f5f5f8' })
      for (const { head, x, ...side } of columns) {
        sheets.text(head, x, y, { size: 7.5, bold: true, ...side })
      }
      y += 5
      for (const row of rows) {
        makeRoom(7)
        drawRow(sheets, y, [
          money(row.exitValue),
          [...row.trigger].slice(0, 28).join(''),
          row.event,
          money(row.payout),
          `${roundTo(row.pctOfExit, 2).toFixed(2)}%`,
          `${row.returnMultiple.toFixed(2)}×`,
        ])
        y += 5
      }
      y += 4
    }

    const pages = sheets.pages()
    for (let page = 1; page <= pages; page++) {
      sheets.turnTo(page)
      const footer = `${companyName} · Breakpoints by Shareholder · Page ${page} of ${pages}`
      sheets.text(footer, left, 291, { size: 7, colour: '#8c8c8c' })
    }
  })
  savePdf(breakpoints.length === 0 ? `${stem}.pdf` : `${stem}_${utcDay()}.pdf`, pdf)
}

/** A line in bold, set smaller where a long name would leave the page. Gives its width. */
function fitText(sheets: Sheets, text: string, y: number, size: number, room = 182): number {
  const [line] = sheets.setLines(text, Number.POSITIVE_INFINITY, { size, bold: true })
  const fit = Math.min(1, room / (line?.width || 1))
  return sheets.text(text, left, y, { size: size * fit, bold: true })
}

const eventColumn = 2
const payoutColumn = 3

function drawRow(sheets: Sheets, y: number, cells: string[]) {
  const widthOf = (text: string) =>
    sheets.setLines(text, Number.POSITIVE_INFINITY, { size: 7.5 })[0]?.width ?? 0
  // The longest event and a payout in the millions would run into each other.
  const room =
    columns[payoutColumn].x - columns[eventColumn].x - widthOf(cells[payoutColumn] ?? '') - 1.5
  const fit = Math.min(1, room / widthOf(cells[eventColumn] ?? ''))
  for (const [i, { x, head: _, ...side }] of columns.entries()) {
    sheets.text(cells[i] ?? '', x, y, { size: i === eventColumn ? 7.5 * fit : 7.5, ...side })
  }
}
