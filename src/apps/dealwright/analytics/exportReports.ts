/*
 * Builds three Word reports in the browser and saves them as files. Each export function works out
 * its figures first and passes saveReport a description whose `parts` callback makes the body.
 * saveReport has writeReport load the docx library, run that callback and pack the document, then
 * saves the file and shows a toast. The library is handed from function to function as an
 * argument, because at the top it is imported for its types alone. The clock supplies the moment
 * for file names and footers and the zone for months and closing days.
 */
import { format } from 'date-fns'
import type * as Docx from 'docx'
import { saveFile } from '#core/files/saveFile.ts'
import { paperTypes } from '#core/papers/savePaper.ts'
import { toast } from '#core/ui/toast.tsx'
import { type Deal, percentOf, type Stage, sumOf } from '#lib/deals/deal.ts'
import {
  averageValue,
  type Clock,
  closedIn,
  computePipelineFigures,
  isLost,
  isOpen,
  isWon,
  monthText,
  timesOf,
  type WriteMoney,
  writeValue,
} from '#lib/deals/figures.ts'
import { compareForecasts, projectMonths, scenariosOf, winRateOf } from '#lib/deals/forecast.ts'
import { dayIn, monthsAround } from '#lib/zone.ts'

/** The colours of the reports. */
const palette = {
  primary: '0F766E',
  white: 'FFFFFF',
  dark: '1F2937',
  light: '6B7280',
  lightest: 'F1F5F9',
  green: '15803D',
  red: 'B91C1C',
}

export interface ReportFormats {
  money: WriteMoney
  clock: Clock
}

/**
 * Types vanish when compiled, so this does not load the library. The helpers below therefore take
 * it as their first argument; importing it here as a value would add it to the initial load.
 */
type Library = typeof Docx
/**
 * Set both as the document's default and on each run made by `run`, so a change here reaches both.
 */
const font = 'Helvetica'

interface Report {
  title: string
  /** Before the time in the footer. */
  footer: string
  /** After the title, in twentieths of a point. */
  after: number
  /**
   * A function and not a finished list, because paragraphs and tables can be made only after the
   * library has been loaded.
   */
  parts: (docx: Library) => Docx.FileChild[]
}

/**
 * `look` is spread last, so it can replace the font. Sizes are in half-points: 20 means 10 point
 * type.
 */
const run = (docx: Library, text: string, look: Docx.IRunOptions) =>
  new docx.TextRun({ text, font, ...look })

/**
 * `keepNext` holds the heading on the same page as the start of what follows. Spacing is in
 * twentieths of a point, so 280 before and 100 after are 14 and 5 points.
 */
const sectionHeading = (docx: Library, text: string) =>
  new docx.Paragraph({
    heading: docx.HeadingLevel.HEADING_2,
    spacing: { before: 280, after: 100 },
    keepNext: true,
    children: [run(docx, text, { size: 24, bold: true, color: palette.primary })],
  })

/**
 * Label and value are separate runs so that they can differ in colour and weight. Numbers are
 * turned into text, which is what a run takes.
 */
const line = (docx: Library, label: string, value: string | number) =>
  new docx.Paragraph({
    spacing: { after: 40 },
    children: [
      run(docx, `${label}: `, { size: 20, color: palette.light }),
      run(docx, String(value), { size: 20, bold: true, color: palette.dark }),
    ],
  })

/** A table as wide as the text, every other row shaded. */
export function buildReportTable(
  docx: Library,
  headers: readonly string[],
  rows: readonly (readonly (string | number)[])[],
  color: string = palette.primary,
): Docx.Table {
  const { ShadingType, Table, TableCell, TableRow, WidthType } = docx
  // A solid pattern is painted in `color`, with `fill` as the ground behind it. Giving both the
  // same value makes the shade the same whichever of them a program uses.
  const solid = (fill: string) => ({ type: ShadingType.SOLID, color: fill, fill })
  // `look` styles the text and may override the size of 18, which is 9 points; `more` holds
  // options of the cell itself, such as shading and width.
  const cell = (text: string | number, look: Docx.IRunOptions, more: object) =>
    new TableCell({
      ...more,
      children: [
        new docx.Paragraph({
          alignment: docx.AlignmentType.LEFT,
          children: [run(docx, String(text), { size: 18, ...look })],
        }),
      ],
    })
  // Rounded down to whole percents, so the columns do not add up to more than the table: six
  // headers get 16 each, 96 in all. At least one header is needed, as the division has no guard
  // for zero.
  const width = { size: Math.floor(100 / headers.length), type: WidthType.PERCENTAGE }
  // `tableHeader` repeats the first row on each page the table runs over. Rows count from 0, so
  // the first row of data is shaded and the second is plain. Cells are not padded, so a row must
  // have as many values as there are headers.
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    rows: [
      new TableRow({
        tableHeader: true,
        children: headers.map((text) =>
          cell(text, { bold: true, color: palette.white }, { shading: solid(color), width }),
        ),
      }),
      ...rows.map(
        (row, i) =>
          new TableRow({
            children: row.map((text) =>
              cell(
                text,
                { color: palette.dark },
                i % 2 === 0 ? { shading: solid(palette.lightest) } : {},
              ),
            ),
          }),
      ),
    ],
  })
}

/**
 * Loads the library on demand; later calls get the module that is already loaded. A failed load or
 * a failed packing rejects the promise, which passes through saveReport to whoever called the
 * export.
 */
async function writeReport({ title, footer, after, parts }: Report, now: Date): Promise<Blob> {
  const docx = await import('docx')
  const { Document, Footer, Header, HeadingLevel, Packer, Paragraph } = docx
  // The title is used three times: as a property of the document, in the page header and as the
  // top heading. `parts` runs while this object is being built, so the body follows directly after
  // that heading.
  const file = new Document({
    title,
    styles: { default: { document: { run: { font, size: 20 } } } },
    sections: [
      {
        headers: {
          default: new Header({
            children: [
              new Paragraph({
                children: [run(docx, title, { size: 16, color: palette.light })],
              }),
            ],
          }),
        },
        footers: {
          default: new Footer({
            children: [
              new Paragraph({
                children: [
                  run(docx, footer + format(now, 'PPPpp'), { size: 16, color: palette.light }),
                ],
              }),
            ],
          }),
        },
        children: [
          new Paragraph({
            heading: HeadingLevel.HEADING_1,
            spacing: { after },
            children: [run(docx, title, { size: 36, bold: true, color: palette.dark })],
          }),
          ...parts(docx),
        ],
      },
    ],
  })
  return new Blob([await Packer.toArrayBuffer(file)], { type: paperTypes.docx })
}

/**
 * The order matters: the file is finished before anything is saved, and the toast comes last, so a
 * failure while building leaves neither a file nor a message of success. `name` goes into the file
 * name and `toastName` into the message.
 */
async function saveReport(name: string, toastName: string, report: Report, now: Date) {
  const file = await writeReport(report, now)
  saveFile(`Dealwright-${name}-${format(now, 'yyyy-MM-dd')}.docx`, file)
  toast.success(`${toastName} exported as DOCX`)
}

/**
 * Keeps the first ten characters, so a text that also holds a time is cut to its day. A date
 * without a time would be read as UTC midnight and print as the day before in zones west of it;
 * noon without a zone is read as local time and stays on the day. An empty text gives a dash.
 */
const dayText = (day: string, pattern: string) =>
  day ? format(new Date(`${day.slice(0, 10)}T12:00`), pattern) : '—'

export function exportPipelineSnapshotReport(
  deals: readonly Deal[],
  stages: readonly Stage[],
  { money, clock }: ReportFormats,
): Promise<void> {
  const figures = computePipelineFigures(deals)
  // Grouped once, so each stage below needs a lookup instead of another pass over the deals. The
  // order of `stages` decides the order of the tables.
  const held = Map.groupBy(deals.filter(isOpen), ({ stageId }) => stageId)
  return saveReport(
    'Pipeline-Snapshot',
    'Pipeline Snapshot',
    {
      title: 'Pipeline Snapshot',
      footer: 'Snapshot: ',
      after: 40,
      parts: (docx) => [
        new docx.Paragraph({
          spacing: { after: 200 },
          children: [
            run(
              docx,
              `${figures.openCount} active deals · ${money(figures.totalPipeline)} total value`,
              { size: 22, color: palette.light },
            ),
          ],
        }),
        sectionHeading(docx, 'Pipeline Summary'),
        line(docx, 'Total Pipeline', money(figures.totalPipeline)),
        line(docx, 'Weighted Pipeline', money(figures.weightedPipeline)),
        line(docx, 'Open Deals', figures.openCount),
        line(docx, 'Win Rate', `${figures.winRate}%`),
        ...stages.flatMap(({ id, name }) => {
          // A stage without open deals has no entry in the map, hence the empty list. `toSorted`
          // returns a new array with the largest value first and leaves the group as it was.
          const open = (held.get(id) ?? []).toSorted((a, b) => b.value - a.value)
          // An empty list vanishes in flatMap, so such a stage gets neither heading nor table.
          // Other stages add two items, which flatMap puts straight into the list of parts.
          if (open.length === 0) return []
          return [
            sectionHeading(docx, `${name} (${open.length} deals · ${money(sumOf(open))})`),
            buildReportTable(
              docx,
              ['Deal', 'Company', 'Value', 'Probability', 'Close Date', 'Priority'],
              open.map((deal) => [
                deal.title,
                deal.companyName,
                writeValue(money, deal),
                `${deal.probability}%`,
                dayText(deal.expectedCloseDate, 'MMM d'),
                deal.priority,
              ]),
            ),
          ]
        }),
      ],
    },
    clock.now,
  )
}

export function exportRevenueForecastReport(
  deals: readonly Deal[],
  forecasts: ReadonlyMap<string, number>,
  { money, clock }: ReportFormats,
): Promise<void> {
  // The scenarios, the pipeline count and the list of upcoming deals use the open deals. The win
  // rate, the projections and the comparison with forecasts are given all deals.
  const open = deals.filter(isOpen)
  const { best, expected, conservative } = scenariosOf(open)
  // Deals without a close date are dropped, the rest are put in order of that date and the first
  // 15 kept. The dates are compared as text, which matches their order in time as long as the year
  // comes first, then month and day. `filter` has made a new array, so sorting in place does not
  // disturb `open`.
  const upcoming = open
    .filter(({ expectedCloseDate }) => expectedCloseDate)
    .sort((a, b) => (a.expectedCloseDate < b.expectedCloseDate ? -1 : 1))
    .slice(0, 15)
  return saveReport(
    'Revenue-Forecast',
    'Revenue Forecast',
    {
      title: 'Revenue Forecast Report',
      footer: 'Generated ',
      after: 200,
      // A missing forecast or variance is tested against undefined, so a real 0 is written as a
      // figure and does not turn into a dash.
      parts: (docx) => [
        sectionHeading(docx, 'Scenario Summary'),
        line(docx, 'Best Case (all deals close)', money(best)),
        line(docx, 'Expected (weighted by probability)', money(expected)),
        line(docx, 'Conservative (≥70% probability only)', money(conservative)),
        line(docx, 'Historical Win Rate', `${winRateOf(deals)}%`),
        line(docx, 'Open Pipeline', `${open.length} deals`),
        sectionHeading(docx, 'Monthly Projections (Next 6 Months)'),
        buildReportTable(
          docx,
          ['Month', 'Deals', 'Best Case', 'Expected', 'Conservative'],
          projectMonths(deals, clock).map((month) => [
            monthText(month.key),
            month.deals,
            money(month.best),
            money(month.expected),
            money(month.conservative),
          ]),
        ),
        sectionHeading(docx, 'Forecast vs Actual (Last 6 Months)'),
        buildReportTable(
          docx,
          ['Month', 'Forecast', 'Actual', 'Variance'],
          compareForecasts(deals, forecasts, clock).map((month) => [
            monthText(month.key),
            month.forecast === undefined ? '—' : money(month.forecast),
            money(month.actual),
            month.variance === undefined ? '—' : `${month.variance}%`,
          ]),
        ),
        sectionHeading(docx, 'Upcoming High-Value Deals'),
        buildReportTable(
          docx,
          ['Deal', 'Company', 'Value', 'Probability', 'Expected Close'],
          upcoming.map((deal) => [
            deal.title,
            deal.companyName,
            writeValue(money, deal),
            `${deal.probability}%`,
            dayText(deal.expectedCloseDate, 'MMM d, yyyy'),
          ]),
        ),
      ],
    },
    clock.now,
  )
}

/** How often each reason was given; a deal without one counts, too. */
function reasonRows(deals: readonly Deal[]) {
  // `||` sends an empty reason to the same group as a missing one.
  const counts = Map.groupBy(deals, ({ outcomeReason }) => outcomeReason || 'No reason specified')
  // Most frequent first; reasons with equal counts keep the order in which they first appeared,
  // since the sort is stable. If 3 of 4 deals share a reason, its row holds that reason, 3 and
  // 75%. The share is taken of all deals given, so those without a reason are part of the whole.
  return [...counts]
    .sort(([, a], [, b]) => b.length - a.length)
    .map(([reason, held]) => [reason, held.length, `${percentOf(held.length, deals.length)}%`])
}

/** The months are told of all deals, whatever period the others are from. */
export function exportWinLossReport(
  deals: readonly Deal[],
  all: readonly Deal[],
  { money, clock }: ReportFormats,
): Promise<void> {
  // Open deals fall out here, as they are neither won nor lost. The total is the sum of the two
  // lists, so the win rate below has the same deals above and below the line.
  const [won, lost] = [deals.filter(isWon), deals.filter(isLost)]
  const closed = won.length + lost.length
  // Writes the count with the summed value in brackets, for the Won and Lost lines alike.
  const side = (held: readonly Deal[]) => `${held.length} (${money(sumOf(held))})`
  const average = (held: readonly Deal[]) => money(averageValue(held))
  // Newest first, at most ten. A deal without a known closing time counts as 0 and so sinks to the
  // end. `toSorted` leaves `won` in its order for the other sections.
  const recent = won
    .toSorted((a, b) => (timesOf(b).closed ?? 0) - (timesOf(a).closed ?? 0))
    .slice(0, 10)
  return saveReport(
    'Win-Loss-Analysis',
    'Win/Loss Analysis',
    {
      title: 'Win/Loss Analysis',
      footer: 'Generated ',
      after: 200,
      // The reason tables and the recent wins are spread in as an empty list when there is nothing
      // to show, so no heading stands over an empty table. The monthly table is added in any case.
      // For recent wins, the closing time is first turned into a day in the clock's zone and then
      // written; without one, the empty text becomes a dash.
      parts: (docx) => [
        sectionHeading(docx, 'Summary'),
        line(docx, 'Total Closed Deals', closed),
        line(docx, 'Won', side(won)),
        line(docx, 'Lost', side(lost)),
        line(docx, 'Win Rate', `${percentOf(won.length, closed)}%`),
        line(docx, 'Avg Won Deal', average(won)),
        line(docx, 'Avg Lost Deal', average(lost)),
        ...(won.length
          ? [
              sectionHeading(docx, 'Win Reasons'),
              buildReportTable(
                docx,
                ['Reason', 'Count', '% of Wins'],
                reasonRows(won),
                palette.green,
              ),
            ]
          : []),
        ...(lost.length
          ? [
              sectionHeading(docx, 'Loss Reasons'),
              buildReportTable(
                docx,
                ['Reason', 'Count', '% of Losses'],
                reasonRows(lost),
                palette.red,
              ),
            ]
          : []),
        sectionHeading(docx, 'Monthly Win/Loss Trend'),
        buildReportTable(
          docx,
          ['Month', 'Won', 'Lost', 'Win Rate', 'Won Value', 'Lost Value'],
          monthsAround(clock.zone, clock.now, 5).map((month) => {
            // Hides the outer `closed`, which is a number: in here the name means the deals that
            // closed in this month, taken from `all`.
            const closed = closedIn(all, month)
            const [wins, losses] = [closed.filter(isWon), closed.filter(isLost)]
            // A month without closed deals shows a dash, so that it is not mistaken for one in
            // which every deal was lost. With 3 wins and 1 loss the rate is 75%.
            const both = wins.length + losses.length
            return [
              monthText(month.key),
              wins.length,
              losses.length,
              both ? `${percentOf(wins.length, both)}%` : '—',
              money(sumOf(wins)),
              money(sumOf(losses)),
            ]
          }),
        ),
        ...(won.length
          ? [
              sectionHeading(docx, 'Recent Wins'),
              buildReportTable(
                docx,
                ['Deal', 'Company', 'Value', 'Reason', 'Closed'],
                recent.map((deal) => [
                  deal.title,
                  deal.companyName,
                  writeValue(money, deal),
                  deal.outcomeReason || '—',
                  dayText(deal.closedAt ? dayIn(clock.zone, deal.closedAt) : '', 'MMM d, yyyy'),
                ]),
                palette.green,
              ),
            ]
          : []),
      ],
    },
    clock.now,
  )
}
