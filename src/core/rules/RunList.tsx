/*
 * Draws a list of runs with a badge for how each one went, and lets the reader narrow it to one
 * status. QueryView takes the query and hands the loaded runs to the function inside it. The
 * filter works on those runs alone and asks for nothing new. The rows keep the order in which they
 * come, so whoever supplies them has to sort them.
 */
import { type ReactNode, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { timeAgo } from '#lib/relativeTime.ts'

export interface RuleRun {
  id: string
  /** Which record it acted on. */
  record: ReactNode
  /** Where several rules share a list. */
  rule?: string
  /**
   * One of the keys of `states`; any other text is shown as it is, without a tone.
   */
  status: string
  /**
   * Follows the time on the second line, which may be cut off; the title holds it in full.
   */
  error: string | null
  at: string
}

/**
 * The order here is also the order of the segments in the filter.
 */
const states: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Under way', tone: 'warning' },
  completed: { label: 'Done', tone: 'success' },
  failed: { label: 'Stopped', tone: 'destructive' },
  ended: { label: 'Ended early', tone: 'neutral' },
}

/** What rules did lately, the newest first. */
export function RunList({ runs }: { runs: QueryState<readonly RuleRun[]> }) {
  const [status, setStatus] = useState('all')
  // Only statuses that occur are offered, counted over all runs and not over the filtered ones, so
  // choosing one doesn't take the others away. Before the data has arrived, nothing is present.
  const present = Object.entries(states).filter(([value]) =>
    runs.data?.some((run) => run.status === value),
  )
  // One moment for all rows, so that their ages are measured alike.
  const now = new Date()
  return (
    <QueryView
      query={runs}
      failure="The log could not be loaded."
      empty={<p className="text-muted-foreground">Nothing has run yet.</p>}
    >
      {(all) => {
        const rows = all.filter((run) => status === 'all' || run.status === status)
        // With a single status there is nothing to narrow. But if "failed" is chosen and a refetch
        // brings only completed runs, the control has to stay, or nobody could get back to "All"
        // from the empty list.
        return (
          <>
            {(present.length > 1 || status !== 'all') && (
              <SegmentedControl
                label="How they went"
                className="mb-2"
                value={status}
                onValueChange={setStatus}
                options={[
                  { value: 'all', label: 'All' },
                  ...present.map(([value, { label }]) => ({ value, label })),
                ]}
              />
            )}
            {rows.length === 0 && <p className="text-muted-foreground">No runs found</p>}
            <ul className="divide-y">
              {rows.map(({ id, rule, record, status, error, at }) => (
                <li key={id} className="flex items-center gap-3 py-1.5">
                  <div className="min-w-0 flex-1">
                    <p className="truncate">
                      {rule && <span className="font-medium">{rule} · </span>}
                      {record}
                    </p>
                    <p
                      className="truncate text-muted-foreground text-xs"
                      title={error ?? undefined}
                    >
                      {timeAgo(at, now)}
                      {error && ` · ${error}`}
                    </p>
                  </div>
                  <StatusBadge tone={states[status]?.tone}>
                    {states[status]?.label ?? status}
                  </StatusBadge>
                </li>
              ))}
            </ul>
          </>
        )
      }}
    </QueryView>
  )
}
