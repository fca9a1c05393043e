/*
 * Draws the usage screen from two separate reads that share one chosen period. A summary query
 * feeds the figures and charts, while the list below pages through the single calls. Changing the
 * period changes both query keys, so each part loads anew. The export starts its own read of the
 * chosen period, so it doesn't depend on how many rows the list has loaded.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { Bot, Download } from 'lucide-react'
import { useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeExactMoment, writeFigure } from '#core/ui/notation.ts'
import { Page, Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { modelLabel } from '#lib/ai/services.ts'
import { useNames } from '../parts/useNames.ts'
import {
  type AiCall,
  callsPerPage,
  callsSince,
  compactCount,
  exportCalls,
  type Range,
  ranges,
  readCalls,
  usageOf,
} from './usage.ts'

/**
 * Badge colours by call status. A status without an entry here yields undefined at the lookup in
 * the list, so a new status needs its own line to get a colour.
 */
const tones = {
  success: 'success',
  error: 'destructive',
  cancelled: 'neutral',
  running: 'primary',
} as const
/**
 * A single call can cost a fraction of a cent, so amounts below one dollar keep four decimals:
 * 0.0123 gives $0.0123, while 12.5 gives $12.50. Exact zero is caught first, or it would read
 * $0.0000.
 */
const dollars = (amount: number) => (amount === 0 ? '$0' : `$${amount.toFixed(amount < 1 ? 4 : 2)}`)
/**
 * The loose comparison catches null and undefined but lets 0 through, so a wait of 0 reads 0.0 s
 * and a missing one a dash. 1234 ms reads 1.2 s.
 */
const seconds = (ms: number | null | undefined) =>
  ms == null ? '—' : `${(ms / 1000).toFixed(1)} s`

/** What the apps ask of AI models, how it went and what it cost. */
export default function AiUsage() {
  const [range, setRange] = useState<Range>('7d')
  // The previous period's data stays as a placeholder while the next one loads, so the figures
  // don't fall back to the skeleton at each switch. Until the answer arrives, the figures and the
  // export button's disabled state still follow the old period, though a click exports the new
  // one.
  const usage = useQuery({ ...usageOf(range), placeholderData: (before) => before })
  // The failed share is computed only when there are calls, since 0 / 0 would show NaN%; 3 failed
  // of 50 gives 6%. The charts are left out altogether for an empty period. The two breakdowns
  // draw the first eight entries in the order they were delivered, without sorting them here.
  return (
    <Page>
      <Toolbar>
        <Select
          aria-label="Period"
          className="w-40"
          value={range}
          onValueChange={setRange}
          options={[...ranges]}
        />
        <Button
          variant="outline"
          className="ml-auto"
          disabled={!usage.data?.calls}
          onClick={() => exportCalls(range)}
        >
          <Download aria-hidden /> Export
        </Button>
      </Toolbar>
      <QueryView
        query={usage}
        loading={<Skeleton className="h-20" />}
        failure="The usage could not be loaded."
      >
        {(data) => (
          <>
            <FigureRow>
              <Figure
                label="Calls"
                value={compactCount(data.calls)}
                exact={writeFigure(data.calls)}
                detail={`by ${data.people} ${data.people === 1 ? 'person' : 'people'}`}
              />
              <Figure label="Cost" value={dollars(data.cost)} />
              <Figure
                label="Tokens"
                value={compactCount(data.inputTokens + data.outputTokens)}
                detail={`${compactCount(data.outputTokens)} written`}
              />
              <Figure
                label="Failed"
                value={data.calls ? `${Math.round((data.failed / data.calls) * 100)}%` : '—'}
                detail={`${writeFigure(data.failed)} calls`}
              />
              <Figure
                label="Usual wait"
                value={seconds(data.waits?.[0])}
                detail={`95 of 100 within ${seconds(data.waits?.[1])}`}
              />
            </FigureRow>
            {data.calls > 0 && (
              <div className="grid grid-cols-1 gap-5 @2xl/view:grid-cols-3">
                <ChartCard
                  title="Calls"
                  kind="area"
                  data={data.times.map((time) => ({ ...time }))}
                  xKey="name"
                  series={[
                    { key: 'calls', label: 'Calls' },
                    { key: 'failed', label: 'Failed', color: 'var(--destructive)' },
                  ]}
                />
                <ChartCard
                  title="Cost by app"
                  kind="bar"
                  data={data.apps.slice(0, 8).map((app) => ({ ...app }))}
                  xKey="name"
                  series={[{ key: 'cost', label: 'US dollars' }]}
                  numberFormat={dollars}
                  hideLegend
                />
                <ChartCard
                  title="Calls by model"
                  kind="pie"
                  data={data.models
                    .slice(0, 8)
                    .map((model) => ({ ...model, name: modelLabel(model.name) }))}
                  xKey="name"
                  series={[{ key: 'calls' }]}
                />
              </div>
            )}
          </>
        )}
      </QueryView>
      <CallList range={range} />
    </Page>
  )
}

/**
 * Lists the calls of the period page by page. Each page begins after the last call of the one
 * before, not at a counted offset, so calls that arrive in the meantime don't shift the later
 * pages.
 */
function CallList({ range }: { range: Range }) {
  // The range is part of the key, so another period starts again from its own first page instead
  // of adding to the pages already loaded.
  const query = useInfiniteQuery({
    queryKey: ['wardel-ai-calls', range],
    // With last undefined, as for the first page, readCalls sends no cursor.
    queryFn: ({ pageParam: { from, last } }) => readCalls(from, last),
    initialPageParam: { from: callsSince(range), last: undefined as AiCall | undefined },
    // A full page suggests there may be more; a shorter one ends the list. With exactly 200 calls
    // the second page is full too, so a third read comes back empty and stops it. The start is
    // handed on unchanged, because computing it again would move the period between pages.
    getNextPageParam: (page, _, { from }) =>
      page.length === callsPerPage ? { from, last: page.at(-1) } : undefined,
  })
  // Stays undefined until the first page is in, which is different from an empty list of calls.
  const calls = query.data?.pages.flat()
  // Takes the user of every loaded call, repeats and nulls included, and gives back the lookup
  // that the By column uses.
  const nameOf = useNames(calls?.map(({ user_id }) => user_id) ?? [])
  const columns: Column<AiCall>[] = [
    {
      id: 'when',
      header: 'When',
      width: 170,
      cell: ({ created_at }) => writeExactMoment(created_at),
    },
    { id: 'app', header: 'App', width: 110, cell: ({ app_key }) => app_key },
    { id: 'model', header: 'Model', minWidth: 150, cell: ({ model }) => modelLabel(model) },
    { id: 'who', header: 'By', minWidth: 120, cell: ({ user_id }) => nameOf(user_id) },
    {
      id: 'status',
      header: 'Outcome',
      width: 110,
      // The error message, if there is one, shows as a tooltip on the badge; null becomes
      // undefined so that no title attribute is set.
      cell: ({ status, error_message }) => (
        <span title={error_message ?? undefined}>
          <StatusBadge tone={tones[status as keyof typeof tones]}>{status}</StatusBadge>
        </span>
      ),
    },
    {
      id: 'tokens',
      header: 'Tokens',
      align: 'right',
      width: 90,
      spare: 2,
      cell: ({ total_tokens }) => writeFigure(total_tokens),
    },
    {
      id: 'wait',
      header: 'Wait',
      align: 'right',
      width: 80,
      spare: 1,
      cell: ({ latency_ms }) => seconds(latency_ms),
    },
    {
      id: 'cost',
      header: 'Cost',
      align: 'right',
      width: 90,
      // Number() also copes with an amount that arrives as text, on which toFixed would not exist.
      cell: ({ cost_usd }) => dollars(Number(cost_usd)),
    },
  ]
  return (
    <Section title="Calls">
      <DataTable
        label="AI calls"
        columns={columns}
        rows={calls}
        query={query}
        rowId={({ id }) => id}
        empty={
          <EmptyState
            icon={Bot}
            title="No calls in this period"
            description="Whatever an app asks a model appears here, with its cost."
          />
        }
      />
      {query.hasNextPage && (
        <Button
          variant="outline"
          className="self-center"
          busy={query.isFetchingNextPage}
          onClick={() => void query.fetchNextPage()}
        >
          Show earlier calls
        </Button>
      )}
    </Section>
  )
}
