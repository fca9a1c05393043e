/*
 * Compares subject lines by how often their mails were opened, in two views: one by line and
 * length, one by the patterns in the wording. Both read useSubjectResults, which joins the settled
 * campaigns with the subject line tests through bySubject. They then run analyseSubjects on the
 * result and pass the same analysis to the advice and the tables.
 */
import { useQuery } from '@tanstack/react-query'
import { Badge } from '#core/ui/Badge.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { roundTo } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import { Change, figureColumn, NothingSettled } from '../parts/pieces.tsx'
import { analyseSubjects, bySubject, subjectInsights } from './subjectRules.ts'
import { testsOf } from './Tests.tsx'

/**
 * Both row types here are derived from analyseSubjects, so a change to what it returns shows up as
 * a type error in the columns.
 */
type Line = ReturnType<typeof analyseSubjects>['lines'][number]

/**
 * A function, because the Opened column measures each line against the average, which is known
 * only after the analysis.
 */
const columnsFor = (baseline: number): Column<Line>[] => [
  {
    id: 'subject',
    header: 'Subject line',
    minWidth: 220,
    sort: ({ subject }) => subject,
    cell: ({ subject, name }) => <span title={name}>{subject}</span>,
  },
  {
    id: 'traits',
    header: 'Has',
    width: 190,
    // Joining an empty list gives empty text, which is falsy, so a line without traits reads as
    // plain text.
    cell: ({ traits }) => (
      <span className="text-muted-foreground">{traits.join(', ') || 'Plain text'}</span>
    ),
  },
  figureColumn('length', 'Length', 80),
  figureColumn('sent', 'Sent', 80),
  {
    id: 'open',
    header: 'Opened',
    width: 120,
    align: 'right',
    sort: ({ openRate }) => openRate,
    cell: ({ openRate }) => {
      // With a baseline of 40, a line at 42.3% shows a change of 2.3, while one at 40.3% is only
      // 0.3 ahead and shows none. Lines that fall behind by half a point or more show it too.
      const ahead = roundTo(openRate - baseline, 1)
      return (
        <>
          {openRate}% {Math.abs(ahead) >= 0.5 && <Change value={ahead} unit="" />}
        </>
      )
    },
  },
]

/** What became of mails by the subject line that they came with. */
function useSubjectResults() {
  const { workspaceId } = useMarketing()
  const query = useSettledResults()
  const tests = useQuery(testsOf(workspaceId))
  // Shaped like one query for QueryView. Data stays undefined until both reads are in, since
  // bySubject needs the two together, and the error of the results is shown before that of the
  // tests.
  return {
    data: query.data && tests.data && bySubject(query.data, tests.data),
    error: query.error ?? tests.error,
    // Asks for both again, as either one may have failed.
    refetch: () => Promise.all([query.refetch(), tests.refetch()]),
  }
}

/** How subject lines go with opens. */
export default function Subjects() {
  const query = useSubjectResults()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        const analysed = analyseSubjects(results)
        // The best line is read from the front of lines, so that figure depends on the order
        // analyseSubjects gives them. With no lines it falls back to 0%. Length buckets without
        // any entries are left out of the chart, where they would look like lines that nobody
        // opened.
        const { lines, baseline, averageLength, buckets } = analysed
        return (
          <>
            <FigureRow>
              <Figure label="Opened on average" value={`${baseline}%`} />
              <Figure label="Usual length" value={`${averageLength} characters`} />
              <Figure
                label="Best line"
                value={`${lines[0]?.openRate ?? 0}%`}
                detail={lines[0]?.subject}
              />
            </FigureRow>
            <AdviceList advice={subjectInsights(analysed)} />
            <ChartCard
              title="Opened by length"
              description="In characters"
              kind="bar"
              data={buckets.filter((bucket) => bucket.count > 0)}
              xKey="range"
              series={[{ key: 'openRate', label: 'Opened' }]}
              unit="%"
              hideLegend
            />
            <DataTable
              label="Subject lines"
              columns={columnsFor(baseline)}
              rows={lines}
              rowId={({ id }) => id}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}

/** What subject lines have about them, and how mails with it do against all others. */
export function Content() {
  // Uses patternColumns, which is declared further down. That works because the constant is read
  // when the component renders, after the module has loaded.
  const query = useSubjectResults()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        const analysed = analyseSubjects(results)
        return (
          <>
            <AdviceList advice={subjectInsights(analysed)} />
            <DataTable
              label="Patterns"
              columns={patternColumns}
              rows={analysed.traits}
              rowId={({ label }) => label}
              empty={null}
            />
          </>
        )
      }}
    </QueryView>
  )
}

type Pattern = ReturnType<typeof analyseSubjects>['traits'][number]
/**
 * A pattern that no campaign has shows dashes for its rates, so that a 0% is kept for mails that
 * really went unopened.
 */
const patternColumns: Column<Pattern>[] = [
  {
    id: 'label',
    header: 'Pattern',
    minWidth: 150,
    sort: ({ label }) => label,
    cell: ({ label }) => label,
  },
  figureColumn('campaigns', 'Campaigns', 110),
  {
    id: 'open',
    header: 'Opened',
    width: 130,
    align: 'right',
    sort: ({ openRate }) => openRate,
    cell: ({ openRate, delta, campaigns }) =>
      campaigns ? (
        <>
          {openRate}% <Change value={delta} />
        </>
      ) : (
        '—'
      ),
  },
  figureColumn('clickRate', 'Clicked', 100, (clickRate, { campaigns }) =>
    campaigns ? `${clickRate}%` : '—',
  ),
  {
    id: 'lift',
    header: 'Against those without',
    width: 180,
    align: 'right',
    // Gives null in place of a lift that is not known, so the number behind a Low data badge does
    // not take part in the order.
    sort: ({ isKnown, lift }) => (isKnown ? lift : null),
    // Whether the lift is known is checked first, so thin data is never called neutral. After
    // that, 1.9 or -1.9 reads as neutral, while 2 or -2 is shown as a change.
    cell: ({ isKnown, lift }) =>
      !isKnown ? (
        <Badge>Low data</Badge>
      ) : Math.abs(lift) < 2 ? (
        <Badge>Neutral</Badge>
      ) : (
        <Change value={lift} unit="%" />
      ),
  },
]
