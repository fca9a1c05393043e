import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { ListedRule, RuleKinds } from './ruleKinds.ts'

interface Run {
  id: string
  recordId: string
  status: string
  error: string | null
  createdAt: string
  /** None for a record that is gone, or not for the reader's eyes. */
  record?: string
}

const runsOf = (ruleId: string, { records }: RuleKinds) =>
  tableQuery<Run[]>({
    key: ['rule-runs', ruleId],
    tables: ['rule_runs', ...(records ? [records.table] : [])],
    read: async (signal) => {
      const rows =
        dataOf(
          await supabase
            .from('rule_runs')
            .select('id, record_id, status, error, created_at')
            .eq('rule_id', ruleId)
            .order('created_at', { ascending: false })
            .order('id')
            .limit(50)
            .abortSignal(signal),
        ) ?? []
      const ids = [...new Set(rows.map(({ record_id }) => record_id))]
      // Which table it is, only the app knows.
      const named =
        records && ids.length > 0
          ? dataOf(
              await (supabase as unknown as SupabaseClient)
                .from(records.table)
                .select(`id, name:${records.name}` as '*')
                .in('id', ids)
                .abortSignal(signal),
            )
          : []
      const names = new Map<string, string>(named?.map(({ id, name }) => [id, name]))
      return rows.map((row) => ({
        id: row.id,
        recordId: row.record_id,
        status: row.status,
        error: row.error,
        createdAt: row.created_at,
        record: names.get(row.record_id),
      }))
    },
  })

export const runStates: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Under way', tone: 'warning' },
  completed: { label: 'Done', tone: 'success' },
  failed: { label: 'Stopped', tone: 'destructive' },
  ended: { label: 'Ended early', tone: 'neutral' },
}

interface RuleRunsProps {
  kinds: RuleKinds
  rule: ListedRule
  onClose: () => void
}

/** What a rule did lately, and to which records. */
export function RuleRuns({ kinds, rule, onClose }: RuleRunsProps) {
  const query = useQuery(runsOf(rule.id, kinds))
  const now = new Date()
  return (
    <Dialog open onOpenChange={onClose} title={rule.name} description="What it did lately" isLive>
      <DialogBody>
        <QueryView
          query={query}
          failure="The log could not be loaded."
          empty={<p className="text-muted-foreground">It has done nothing yet.</p>}
        >
          {(runs) => (
            <ul className="divide-y">
              {runs.map(({ id, record, status, error, createdAt }) => (
                <li key={id} className="flex items-center gap-3 py-2">
                  <div className="min-w-0 flex-1">
                    <p className="truncate">{record ?? `A ${kinds.noun} that you can’t see`}</p>
                    <p className="text-muted-foreground text-xs">
                      {timeAgo(createdAt, now)}
                      {error && ` · ${error}`}
                    </p>
                  </div>
                  <StatusBadge tone={runStates[status]?.tone}>
                    {runStates[status]?.label ?? status}
                  </StatusBadge>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
