/*
 * Turns one analytics export into rows of text cells and saves them under a dated name, either as
 * a CSV or as a workbook. Both formats call the same four row builders, so a change to a builder
 * shows in both. The CSV stacks the tables with headings between them, while the workbook passes
 * each through sheetOf, which finds the header row by the shape of the rows. The save functions
 * come last and report success once the file has been handed over.
 */
import { format } from 'date-fns'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import type { Day } from '#lib/day.ts'
import { type Activity, type Deal, halfUp, type Stage, sumOf } from '#lib/deals/deal.ts'
import {
  type AnalyticsSummary,
  averageValue,
  isOpen,
  meanOf,
  type WriteMoney,
  writeValue,
} from '#lib/deals/figures.ts'
import { type WorkbookSheet, writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import { dayIn } from '#lib/zone.ts'

export interface AnalyticsExport {
  summary: AnalyticsSummary
  deals: readonly Deal[]
  stages: readonly Stage[]
  activities: readonly Activity[]
  money: WriteMoney
  /** Whose days count. Hours are the reader's. */
  zone: string
}

type Rows = string[][]

/**
 * Noon without an offset is read as local time, so the printed day is the one in the text. A bare
 * "2024-03-05" would be read as midnight UTC and print as 4 March in New York.
 */
const dayText = (day: Day, pattern: string) => format(new Date(`${day}T12:00`), pattern)

/**
 * The empty second cell of the title row and the blank row below it matter to sheetOf, which takes
 * the first row with a filled second cell as the header. With the time moved into the second cell,
 * the title row would become the header of the sheet.
 */
export function buildSummaryRows({ summary, money }: AnalyticsExport, now = new Date()): Rows {
  return [
    ['Dealwright Analytics Report', '', format(now, 'PPPpp')],
    [],
    ['Metric', 'Value'],
    ['Open Pipeline', money(summary.totalPipeline)],
    ['Weighted Pipeline', money(summary.weightedPipeline)],
    ['Won Revenue', money(summary.wonValue)],
    ['Deals Won', String(summary.wonCount)],
    ['Deals Lost', String(summary.lostCount)],
    ['Open Deals', String(summary.openCount)],
    ['Win Rate', `${summary.winRate}%`],
    ['Avg Sales Cycle', `${summary.avgSalesCycleDays} days`],
    ['Sales Velocity', `${money(summary.salesVelocity)}/day`],
    ['Avg Won Deal Size', money(summary.avgWonSize)],
  ]
}

/**
 * A deal without an expected close keeps an empty cell, as the empty text never reaches dayText.
 * The creation moment is first turned into a day in the export's zone: 23:30 UTC on 5 March prints
 * as 6 March for Berlin.
 */
export function buildDealRows({ deals, stages, money, zone }: AnalyticsExport): Rows {
  // A deal whose stage is not among the stages shows the stage id instead of a name.
  const names = new Map(stages.map(({ id, name }) => [id, name]))
  return [
    [
      'Title',
      'Company',
      'Value',
      'Stage',
      'Priority',
      'Probability',
      'Outcome',
      'Expected Close',
      'Created',
    ],
    ...deals.map((deal) => [
      deal.title,
      deal.companyName,
      writeValue(money, deal),
      names.get(deal.stageId) ?? deal.stageId,
      deal.priority,
      `${deal.probability}%`,
      deal.outcome,
      deal.expectedCloseDate && dayText(deal.expectedCloseDate, 'PP'),
      dayText(dayIn(zone, deal.createdAt), 'PP'),
    ]),
  ]
}

export function buildStageBreakdownRows({ deals, stages, money }: AnalyticsExport): Rows {
  // Just open deals are grouped, so won and lost ones count in none of the columns. Rows come from
  // the stages and not from these groups, so an empty stage still gets its row, with a count of 0.
  const held = Map.groupBy(deals.filter(isOpen), ({ stageId }) => stageId)
  return [
    ['Stage', 'Deal Count', 'Total Value', 'Avg Value', 'Avg Probability'],
    ...stages
      .toSorted((a, b) => a.order - b.order)
      .map(({ id, name }) => {
        const open = held.get(id) ?? []
        return [
          name,
          String(open.length),
          money(sumOf(open)),
          money(averageValue(open)),
          `${halfUp(meanOf(open, ({ probability }) => probability))}%`,
        ]
      }),
  ]
}

/**
 * A completed activity is Done whatever its schedule; otherwise the schedule is compared with now.
 * At 10:00, one planned for 09:00 is Overdue and one planned for exactly 10:00 is still Pending.
 * An activity whose deal is not in the export shows the deal id.
 */
export function buildActivityRows(
  { activities, deals }: AnalyticsExport,
  now = new Date().toISOString(),
): Rows {
  const titles = new Map(deals.map(({ id, title }) => [id, title]))
  const moment = (at: string | null) => (at ? format(new Date(at), 'PPp') : '')
  return [
    ['Type', 'Title', 'Deal', 'Scheduled', 'Completed', 'Status'],
    ...activities.map(({ type, title, dealId, scheduledAt, completedAt }) => [
      type,
      title,
      titles.get(dealId) ?? dealId,
      moment(scheduledAt),
      moment(completedAt),
      completedAt ? 'Done' : Date.parse(scheduledAt) < Date.parse(now) ? 'Overdue' : 'Pending',
    ]),
  ]
}

const heading = (words: string): Rows => [[], [`─── ${words} ───`]]

/**
 * The tables differ in their number of columns and are joined as they are. The byte order mark
 * lets spreadsheet programs read the text as UTF-8, which the dashes in the headings and accented
 * names need.
 */
export const analyticsCsv = (exported: AnalyticsExport): string =>
  writeCsv(
    [
      ...buildSummaryRows(exported),
      ...heading('Deals'),
      ...buildDealRows(exported),
      ...heading('Stage Breakdown'),
      ...buildStageBreakdownRows(exported),
      ...heading('Activities'),
      ...buildActivityRows(exported),
    ],
    { quoteAll: true, byteOrderMark: true },
  )

/**
 * The date is the reader's own, not that of the export's zone.
 */
const fileName = (ending: string) =>
  `dealwright-analytics-${format(new Date(), 'yyyy-MM-dd')}.${ending}`

export function exportAnalyticsCsv(exported: AnalyticsExport): void {
  saveTextFile(fileName('csv'), analyticsCsv(exported))
  toast.success('Analytics exported as CSV')
}

/** The same cells as in the CSV, as texts: a title that begins with "=" stays a title. */
function sheetOf(name: string, rows: Rows, widths?: readonly number[]): WorkbookSheet<string[]> {
  // The summary has its header at index 2, after the title and the blank row, so those two go
  // above the table. The other builders start with their header, which gives index 0 and nothing
  // above.
  const head = rows.findIndex((row) => row.length > 1 && row[1] !== '')
  const columns = rows[head] ?? []
  // Counts characters over all rows, header included, and adds 2 for room. "Deal Count" has 10, so
  // that column is at least 12 wide.
  const widest = (column: number) =>
    rows.reduce((most, row) => Math.max(most, row[column]?.length ?? 0), 0) + 2
  // Given widths decide how many columns there are. The summary passes three though its header has
  // two cells, so its third column gets an empty header and a width of 24. Without widths the
  // header texts are mapped instead, and as they are not numbers each column is measured.
  return {
    name,
    above: rows.slice(0, head),
    columns: (widths ?? columns).map((width, i) => ({
      header: columns[i] ?? '',
      value: (row) => row[i] ?? '',
      width: typeof width === 'number' ? width : widest(i),
    })),
    rows: rows.slice(head + 1),
  }
}

export const analyticsWorkbook = (exported: AnalyticsExport): Promise<Blob> =>
  writeWorkbook([
    sheetOf('Summary', buildSummaryRows(exported), [22, 20, 24]),
    sheetOf('Deals', buildDealRows(exported)),
    sheetOf('Stages', buildStageBreakdownRows(exported)),
    sheetOf('Activities', buildActivityRows(exported)),
  ] as WorkbookSheet<unknown>[])

export async function exportAnalyticsXlsx(exported: AnalyticsExport): Promise<void> {
  // The workbook is awaited before anything is saved. If writing it fails, the promise rejects to
  // the caller and neither the file nor the toast appears.
  saveFile(fileName('xlsx'), await analyticsWorkbook(exported))
  toast.success('Analytics exported as XLSX')
}
