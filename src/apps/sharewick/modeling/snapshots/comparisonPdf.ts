/*
 * Draws a comparison of two snapshots as a landscape PDF. drawComparison turns the diff into four
 * tables of ready-made text, writes the title and the two sides, and lets drawTable place one
 * table after another, each starting at the height that the previous one returned. Page numbers
 * come last, once the number of pages is known. Columns and cells are matched by position, so a
 * change to one list needs the same change in the other.
 */
import { roundTo } from '#lib/number.ts'
import { drawPdf, type PdfFile, type Sheets } from '#lib/papers/drawPdf.ts'
import type { DiffStatus, SnapshotComparison } from './compareSnapshots.ts'
import { captureTime, diffLooks } from './snapshotWords.ts'

/**
 * Lengths on the page are in millimetres, like the column widths; font sizes are given apart from
 * them.
 */
const margin = 12
const lineHeight = 5.5
const grey = '#71717a'

const rowColours: Record<DiffStatus, string> = {
  added: '#16a34a',
  removed: '#dc2626',
  changed: '#d97706',
  unchanged: grey,
}

interface PdfColumn {
  title: string
  /** In millimetres. */
  width: number
  /** The most letters that fit; figures are never cut. */
  room?: number
}

interface PdfTable {
  title: string
  columns: PdfColumn[]
  rows: { status: DiffStatus; cells: string[] }[]
}

/**
 * The ellipsis counts towards the room: abcdef with room for 4 becomes abc and the ellipsis.
 */
export const cut = (text: string, room: number): string =>
  text.length > room ? `${text.slice(0, room - 1)}…` : text

/**
 * Builds the number writers for one locale and currency symbol, so the tables need not pass these
 * along.
 */
export function pdfFigures(locale?: string, symbol = '$') {
  const whole = (value: number) =>
    Number.isFinite(value) ? Math.round(value).toLocaleString(locale) : '—'
  // Handles a negative amount by writing the positive one after a minus, which puts the sign ahead
  // of the symbol: -1500 becomes -$1,500 in US English. An amount that is not finite is written as
  // zero, where whole gives a dash.
  const money = (amount: number): string =>
    amount < 0 ? `-${money(-amount)}` : symbol + (Number.isFinite(amount) ? whole(amount) : '0')
  return {
    whole,
    money,
    // Adds just the plus; a negative value gets its minus from write, and zero has no sign.
    delta: (value: number, write: (value: number) => string = whole) =>
      value > 0 ? `+${write(value)}` : write(value),
  }
}

/**
 * A column without room, which drawTable aligns to the right and never cuts. The shareholder table
 * is the widest at 251 mm, so wider columns have to be weighed against the page.
 */
const figure = (title: string, width = 32): PdfColumn => ({ title, width })

interface PdfOptions {
  companyName: string
  locale?: string
  currencySymbol?: string
}

/** Two snapshots side by side, for the files of a lawyer or an auditor. */
export function drawComparison(
  { snapA, snapB, full }: SnapshotComparison,
  { companyName, locale, currencySymbol }: PdfOptions,
): Promise<PdfFile> {
  const { whole, money, delta } = pdfFigures(locale, currencySymbol)
  const { summary } = full
  // Each row brings its own writer, used for both sides and the change, so that money and counts
  // can share one table.
  const totals: [string, number, number, (value: number) => string][] = [
    ['Shareholders', summary.shareholdersA, summary.shareholdersB, whole],
    ['Shares', summary.sharesA, summary.sharesB, whole],
    ['Rounds', summary.roundsA, summary.roundsB, whole],
    ['Capital raised', summary.capitalRaisedA, summary.capitalRaisedB, money],
    ['Options granted', summary.optionsGrantedA, summary.optionsGrantedB, whole],
    ['Options vested', summary.optionsVestedA, summary.optionsVestedB, whole],
  ]
  // Shared by three tables. drawTable recognises this column by its title, so another title would
  // align it to the right.
  const status = { title: 'Status', width: 26 }
  const tables: PdfTable[] = [
    {
      title: 'Summary',
      columns: [
        { title: 'Figure', width: 60 },
        figure('Before', 45),
        figure('After', 45),
        figure('Change', 45),
      ],
      rows: totals.map(([name, before, after, write]) => ({
        status: before === after ? 'unchanged' : 'changed',
        cells: [name, write(before), write(after), delta(after - before, write)],
      })),
    },
    {
      title: 'Shareholders',
      columns: [
        { title: 'Name', width: 85, room: 48 },
        status,
        figure('Shares before'),
        figure('Shares after'),
        figure('Change'),
        figure('Before %', 22),
        figure('After %', 22),
      ],
      rows: full.shareholders.map((diff) => ({
        status: diff.status,
        cells: [
          diff.name,
          diffLooks[diff.status].label,
          whole(diff.sharesA),
          whole(diff.sharesB),
          delta(diff.sharesDelta),
          roundTo(diff.pctA, 2).toFixed(2),
          roundTo(diff.pctB, 2).toFixed(2),
        ],
      })),
    },
    {
      title: 'Rounds',
      columns: [
        { title: 'Name', width: 64, room: 36 },
        status,
        figure('Raised before', 36),
        figure('Raised after', 36),
        figure('Valuation before', 40),
        figure('Valuation after', 40),
      ],
      rows: full.rounds.map((diff) => ({
        status: diff.status,
        cells: [
          diff.name,
          diffLooks[diff.status].label,
          money(diff.raisedA),
          money(diff.raisedB),
          money(diff.valuationA),
          money(diff.valuationB),
        ],
      })),
    },
    {
      title: 'Grants',
      columns: [
        { title: 'Recipient', width: 85, room: 48 },
        status,
        figure('Granted before'),
        figure('Granted after'),
        figure('Vested before'),
        figure('Vested after'),
      ],
      rows: full.grants.map((diff) => ({
        status: diff.status,
        cells: [
          diff.recipient,
          diffLooks[diff.status].label,
          whole(diff.grantedA),
          whole(diff.grantedB),
          whole(diff.vestedA),
          whole(diff.vestedB),
        ],
      })),
    },
  ]

  const title = `${companyName}: cap table compared`
  return drawPdf({ title, isLandscape: true, face: 'sans' }, (sheets) => {
    sheets.text(cut(title, 90), margin, margin + 5, { size: 15, bold: true })
    const sides = [snapA, snapB].map(
      ({ label, created_at }) => `${cut(label, 60)} (${captureTime(created_at)})`,
    )
    sheets.text(sides.join('  →  '), margin, margin + 11, { size: 9, colour: grey })
    // The height is handed from table to table; drawTable may have moved to another page in
    // between, and the value then refers to that page.
    let y = margin + 20
    for (const table of tables) y = drawTable(sheets, table, y)
    // The total is known only after the last table is drawn, so this goes back through the
    // finished pages to number them.
    const pages = sheets.pages()
    for (let page = 1; page <= pages; page += 1) {
      sheets.turnTo(page)
      sheets.text(`Page ${page} of ${pages}`, sheets.width - margin, sheets.height - 6, {
        size: 8,
        colour: grey,
        align: 'end',
      })
    }
  })
}

/** Draws from a height on and returns where the next table may begin; its head stands on every page. */
function drawTable(sheets: Sheets, { title, columns, rows }: PdfTable, top: number): number {
  // An empty table leaves no title and no gap.
  if (rows.length === 0) return top
  const end = sheets.height - margin
  // Text starts at the left edge of its column; other cells end 3 mm before the right edge, so
  // that digits line up.
  const isText = ({ title: name, room }: PdfColumn) =>
    Boolean(room) || /^(Status|Figure)$/.test(name)
  const write = (cells: string[], y: number, style: { colour?: string; bold?: boolean }) => {
    let x = margin
    for (const [i, column] of columns.entries()) {
      const text = column.room ? cut(cells[i] ?? '', column.room) : (cells[i] ?? '')
      if (isText(column)) sheets.text(text, x, y, { size: 8.5, ...style })
      else sheets.text(text, x + column.width - 3, y, { size: 8.5, align: 'end', ...style })
      x += column.width
    }
  }
  // Returns the height of the first row: the column titles stand 6.5 below the table's title, the
  // rule 8.5 and the first row 13.
  const drawHead = (y: number) => {
    sheets.text(title, margin, y, { size: 11, bold: true })
    write(
      columns.map((column) => column.title),
      y + 6.5,
      { colour: grey, bold: true },
    )
    sheets.rule(margin, y + 8.5, sheets.width - margin, y + 8.5, { colour: '#d4d4d8' })
    return y + 13
  }
  const startOnNewPage = () => {
    sheets.addPage()
    return drawHead(margin + 5)
  }
  // A head alone at the foot of a page says nothing.
  let y = top + 25 > end ? startOnNewPage() : drawHead(top)
  // The 25 asked for above leave space for the head and three rows, at 13, 18.5 and 24 below the
  // top.
  for (const { status, cells } of rows) {
    // Checked before writing, so a new page begins only when there is a row to put on it. A row
    // exactly at the end still fits.
    if (y > end) y = startOnNewPage()
    write(cells, y, { colour: rowColours[status] })
    y += lineHeight
  }
  // The height is already one line past the last row, which makes the distance to the next title
  // 11.5.
  return y + 6
}
