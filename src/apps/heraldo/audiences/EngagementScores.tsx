/*
 * Ranks the readers of a workspace by how they respond to mail, with the scoring done in the
 * browser. Rows from the database function pass through scoreOf, which lays score, grade and trend
 * over each row. The same scored rows then feed the summary figures, the table and, once one is
 * opened, the detail sheet. If the mail state says opens aren't counted, an empty state takes the
 * place of it all.
 */
import { useQuery } from '@tanstack/react-query'
import { Gauge, Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { useMailState } from '../records/campaigns.ts'
import { engagementScore, type Grade, scoreSummary, type Trend } from './engagementScore.ts'

/**
 * Scored is derived from the rows this returns, so a changed database result shows up as type
 * errors in the columns and the sheet.
 */
const readHistory = (workspaceId: string) =>
  callDatabase('heraldo_reader_history', { p_workspace_id: workspaceId })

/**
 * Without a workspace the key ends in null and enabled is false, so nothing is fetched on mount. A
 * result counts as fresh for 5 * 60_000 ms, which is five minutes.
 */
const historyOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-engagement-scoring', workspaceId ?? null],
    tables: ['heraldo_sends'],
    enabled: Boolean(workspaceId),
    staleTime: 5 * 60_000,
    // The empty string only satisfies the parameter type, as enabled holds the query back until
    // there is an id.
    read: () => readHistory(workspaceId ?? ''),
  })

/**
 * The Record type makes the compiler ask for a colour when a grade is added. C and D share one, so
 * the letter has to tell them apart.
 */
const colors: Record<Grade, string> = {
  A: 'var(--success)',
  B: 'var(--primary)',
  C: 'var(--warning)',
  D: 'var(--warning)',
  F: 'var(--destructive)',
}
/**
 * Serves both the icon in the table and the description in the sheet. Stable and unknown look the
 * same, so only the label parts them.
 */
const trends: Record<Trend, { icon: typeof Minus; label: string; ink: string }> = {
  rising: { icon: TrendingUp, label: 'Opens more than before', ink: 'text-success' },
  declining: { icon: TrendingDown, label: 'Opens less than before', ink: 'text-destructive' },
  stable: { icon: Minus, label: 'As before', ink: 'text-muted-foreground' },
  unknown: { icon: Minus, label: 'Too few emails to tell', ink: 'text-muted-foreground' },
}

type Scored = ReturnType<typeof scoreOf>
/**
 * The result of engagementScore is spread last, so it wins wherever both have a field of the same
 * name.
 */
const scoreOf = (row: Awaited<ReturnType<typeof readHistory>>[number]) => ({
  ...row,
  ...engagementScore(row),
})
const columns: Column<Scored>[] = [
  {
    id: 'score',
    header: 'Score',
    width: 80,
    sort: ({ score }) => score,
    // The ring takes a share between 0 and 1: a score of 72 fills 0.72 of it, in the colour of its
    // grade.
    cell: ({ score, grade }) => (
      <Ring label={`${score} of 100`} fraction={score / 100} color={colors[grade]}>
        {score}
      </Ring>
    ),
  },
  {
    id: 'email',
    header: 'Reader',
    minWidth: 200,
    sort: ({ email }) => email,
    cell: ({ email }) => email,
  },
  {
    id: 'grade',
    header: 'Grade',
    width: 80,
    sort: ({ grade }) => grade,
    cell: ({ grade }) => grade,
  },
  {
    id: 'sends',
    header: 'Got',
    align: 'right',
    width: 70,
    sort: ({ sends }) => sends,
    cell: ({ sends }) => sends,
  },
  {
    id: 'opens',
    header: 'Opened',
    align: 'right',
    width: 90,
    sort: ({ opens }) => opens,
    cell: ({ opens }) => opens,
  },
  {
    id: 'clicks',
    header: 'Clicked',
    align: 'right',
    width: 90,
    sort: ({ clicks }) => clicks,
    cell: ({ clicks }) => clicks,
  },
  {
    id: 'trend',
    header: 'Trend',
    width: 80,
    cell: ({ trend }) => {
      // The icon is renamed with a capital because JSX reads a lower-case tag as an HTML element,
      // not as a component.
      const { icon: Icon, label, ink } = trends[trend]
      return <Icon aria-label={label} className={`size-4 ${ink}`} />
    },
  },
  {
    id: 'days',
    header: 'Last seen',
    width: 100,
    sort: ({ days }) => days,
    // Null has to be told from 0 here: null gives a dash, 0 gives "today" and 3 gives "3d ago".
    cell: ({ days }) => (days === null ? '—' : days === 0 ? 'today' : `${days}d ago`),
  },
]

/** Who reads, and who is drifting away, among those who were written to last. */
export default function EngagementScores() {
  const { workspaceId } = useMarketing()
  const query = useQuery(historyOf(workspaceId))
  const { data: mail } = useMailState()
  // Holds the row itself and not its id, so an open sheet keeps the values it was opened with even
  // if the table is read anew.
  const [chosen, setChosen] = useState<Scored>()
  // Rescoring happens only when the data changes, not when a sheet opens or closes. Before the
  // first answer this stays undefined instead of an empty list, and the table receives it that
  // way.
  const scored = useMemo(() => query.data?.map(scoreOf), [query.data])
  const { average, median, atRisk } = scoreSummary(scored ?? [])
  // Stands below the hooks, since React needs the same hooks in each render. While the mail state
  // is still loading, the table is shown.
  if (mail && !mail.countsOpens) {
    return (
      <EmptyState
        icon={Gauge}
        title="Opens aren’t counted on this server"
        description="It has no public address yet. Without opens and clicks there is nothing to score."
      />
    )
  }
  return (
    <>
      {scored && scored.length > 0 && (
        <FigureRow>
          <Figure label="Average" value={average} />
          <Figure label="Median" value={median} />
          <Figure label="At risk" value={atRisk} detail="Grades D and F" />
        </FigureRow>
      )}
      <DataTable
        label="Readers by engagement"
        columns={columns}
        rows={scored}
        query={query}
        fill
        rowId={({ id }) => id}
        defaultSort={{ column: 'score', direction: 'desc' }}
        onOpen={setChosen}
        empty={
          <EmptyState
            icon={Gauge}
            title="Nobody to score yet"
            description="Scores grow out of what readers do with your emails."
          />
        }
      />
      {chosen && <ScoreDetail reader={chosen} onClose={() => setChosen(undefined)} />}
    </>
  )
}

function ScoreDetail({ reader, onClose }: { reader: Scored; onClose: () => void }) {
  // The four maxima add up to 30 + 30 + 25 + 15 = 100, the full score. They are written out here
  // and not taken from the scoring code. An open score of 18 fills 18 / 30 = 0.6 of its bar.
  const parts = [
    { label: 'Opens', score: reader.openScore, most: 30 },
    { label: 'Clicks', score: reader.clickScore, most: 30 },
    { label: 'Recency', score: reader.recencyScore, most: 25 },
    { label: 'Frequency', score: reader.frequencyScore, most: 15 },
  ]
  return (
    <Sheet
      open
      onOpenChange={onClose}
      title={reader.email}
      description={`Grade ${reader.grade} · ${trends[reader.trend].label}`}
    >
      <DialogBody>
        {parts.map(({ label, score, most }) => (
          <div key={label}>
            <p className="mb-1 flex justify-between">
              <span>{label}</span>
              <span className="tabular-nums">
                {score}/{most}
              </span>
            </p>
            <Bar fraction={score / most} color={colors[reader.grade]} />
          </div>
        ))}
      </DialogBody>
    </Sheet>
  )
}
