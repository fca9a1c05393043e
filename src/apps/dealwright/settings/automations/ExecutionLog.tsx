/*
 * Lists the latest automation runs of the workspace and links each to its deal. The rows come from
 * a Supabase query that is repeated every 30 seconds, are filtered by a stored time of clearing,
 * and are then reshaped for the shared run list. Clearing moves that time forward and deletes no
 * rows.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { RunList } from '#core/rules/RunList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { readText } from '#lib/read.ts'
import { useDesk } from '../../parts/desk.ts'
import { useCrm } from '../../records/crm.ts'
import { SettingsSection } from '../SettingsSection.tsx'

/**
 * The workspace id is part of the key, so runs cached for one workspace are not shown in another.
 */
const runsOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-runs', workspaceId],
    tables: ['dealwright_runs'],
    // Newest first matters twice: the limit then keeps the latest 100 runs, and the Clear button
    // takes the first row as the most recent.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('dealwright_runs')
          .select('id, name, kind, status, error, created_at, deal_id')
          .eq('workspace_id', workspaceId)
          .order('created_at', { ascending: false })
          .limit(100)
          .abortSignal(signal),
      ) ?? [],
  })

/** What rules and series did lately. Clearing it hides it for its reader alone. */
export function ExecutionLog() {
  const { workspaceId = '', dealOf } = useCrm()
  const { openDeal } = useDesk()
  // The name holds the workspace id, so clearing one workspace leaves the log of another as it
  // was.
  const [clearedAt, setClearedAt] = useStoredValue(
    `dealwright-runs-cleared-${workspaceId}`,
    (stored) => readText(stored, ''),
  )
  const query = useQuery({ ...runsOf(workspaceId), refetchInterval: 30_000 })
  // Times are compared as strings, which works while they share one format. With runs at 09:30 and
  // 10:00, Clear stores 10:00 and both disappear, as the comparison is strict; a run at 10:05
  // shows up again.
  const shown = query.data?.filter(({ created_at }) => created_at > clearedAt)
  // Stays undefined until data arrives, so the list, which also gets the query's other fields, can
  // tell loading from empty. A run whose deal is not found keeps its row under a substitute title.
  const runs = shown?.map((run) => ({
    id: run.id,
    rule: run.name || 'E-mails',
    record: (
      <button
        type="button"
        className="rounded-sm underline-offset-2 hover:underline"
        onClick={() => openDeal(run.deal_id)}
      >
        {dealOf(run.deal_id)?.title ?? 'a deleted deal'}
      </button>
    ),
    status: run.status,
    error: run.error,
    at: run.created_at,
  }))
  return (
    <SettingsSection
      title="Execution Log"
      description="Track when automations fire, what actions they execute, and their outcomes"
      action={
        (shown?.length ?? 0) > 0 && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => setClearedAt(query.data?.[0]?.created_at ?? '')}
          >
            Clear
          </Button>
        )
      }
    >
      <div className="max-h-80 overflow-y-auto">
        <RunList runs={{ ...query, data: runs }} />
      </div>
    </SettingsSection>
  )
}
