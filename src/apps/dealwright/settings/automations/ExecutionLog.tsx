import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { readText } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useDesk } from '../../parts/desk.ts'
import { useCrm } from '../../records/crm.ts'
import { SettingsSection } from '../SettingsSection.tsx'

const runsOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-runs', workspaceId],
    tables: ['dealwright_runs'],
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

const states: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Under way', tone: 'warning' },
  completed: { label: 'Done', tone: 'success' },
  failed: { label: 'Stopped', tone: 'destructive' },
  ended: { label: 'Ended early', tone: 'neutral' },
}

/** What rules and series did lately. Clearing it hides it for its reader alone. */
export function ExecutionLog() {
  const { workspaceId = '', dealOf } = useCrm()
  const { openDeal } = useDesk()
  const [clearedAt, setClearedAt] = useStoredValue(
    `dealwright-runs-cleared-${workspaceId}`,
    (stored) => readText(stored, ''),
  )
  const query = useQuery({ ...runsOf(workspaceId), refetchInterval: 30_000 })
  const shown = query.data?.filter(({ created_at }) => created_at > clearedAt)
  const now = new Date()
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
      <QueryView
        query={{ ...query, data: shown }}
        failure="The log could not be loaded."
        empty={<p className="text-muted-foreground">Nothing has run yet.</p>}
      >
        {(runs) => (
          <ul className="max-h-80 divide-y overflow-y-auto">
            {runs.map((run) => (
              <li key={run.id} className="flex items-center gap-3 py-1.5">
                <div className="min-w-0 flex-1">
                  <p className="truncate">
                    <span className="font-medium">{run.name || 'E-mails'}</span>
                    {' · '}
                    <button
                      type="button"
                      className="rounded-sm underline-offset-2 hover:underline"
                      onClick={() => openDeal(run.deal_id)}
                    >
                      {dealOf(run.deal_id)?.title ?? 'a deleted deal'}
                    </button>
                  </p>
                  <p
                    className="truncate text-muted-foreground text-xs"
                    title={run.error ?? undefined}
                  >
                    {timeAgo(run.created_at, now)}
                    {run.error && ` · ${run.error}`}
                  </p>
                </div>
                <StatusBadge tone={states[run.status]?.tone}>
                  {states[run.status]?.label ?? run.status}
                </StatusBadge>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </SettingsSection>
  )
}
