/*
 * Lists the stored sync runs in the order in which sync.syncLog delivers them, newest first. Each
 * card shows kind and direction, a status badge, the counts, and the time of completion or "In
 * progress" where there is none. The screen only reads: loading and the limit on the number of
 * runs are settled in the sync hook.
 */
import { CalendarDays, Contact } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { SectionFrame } from '../cards.tsx'
import type { OutlookScreenProps } from './useOutlookSync.ts'

/**
 * Just the two final states have a tone of their own. Any other status, say 'running', finds
 * nothing here and falls back to 'warning'.
 */
const tones = { completed: 'success', failed: 'destructive' } as const

interface SyncHistoryScreenProps extends OutlookScreenProps {}

/**
 * The text for an empty history waits until loading has ended, so it doesn't flash up beside the
 * spinner. Conflicts are shown only above 0, while the other counts are shown at 0 too. A long
 * error is cut to one line, with the full text in its title.
 */
export function SyncHistoryScreen({ sync, onBack }: SyncHistoryScreenProps) {
  const { moment: writeMoment } = useNotation()
  // Comes from the parent's hook, so opening this screen starts no query of its own.
  const { syncLog, isSyncLogLoading } = sync
  return (
    <SectionFrame title="Sync History" description="Recent sync operations" onBack={onBack}>
      {isSyncLogLoading && <Spinner />}
      {!isSyncLogLoading && syncLog.length === 0 && (
        <p className="py-6 text-center text-muted-foreground">No sync history yet</p>
      )}
      <ul className="flex max-h-100 flex-col gap-2 overflow-y-auto">
        {syncLog.map((run) => {
          // Everything but 'calendar' gets the contact icon, so a third kind of sync would need
          // its own case.
          const Icon = run.sync_type === 'calendar' ? CalendarDays : Contact
          return (
            <li key={run.id}>
              <Card className="flex flex-col gap-1 p-3">
                <div className="flex items-center gap-2 font-medium">
                  <Icon aria-hidden className="size-4 text-muted-foreground" />
                  <span className="flex-1 first-letter:uppercase">
                    {run.sync_type} {run.direction}
                  </span>
                  <Badge tone={tones[run.status as keyof typeof tones] ?? 'warning'}>
                    {run.status}
                  </Badge>
                </div>
                <div className="flex flex-wrap gap-x-3 text-muted-foreground text-xs tabular-nums">
                  <span>+{run.events_created} created</span>
                  <span>{run.events_updated} updated</span>
                  <span>{run.events_skipped} skipped</span>
                  {run.conflicts_found > 0 && (
                    <span className="text-warning">{run.conflicts_found} conflicts</span>
                  )}
                  <span className="ml-auto">
                    {run.completed_at ? writeMoment(run.completed_at) : 'In progress'}
                  </span>
                </div>
                {run.error_message && (
                  <p className="truncate text-destructive text-xs" title={run.error_message}>
                    {run.error_message}
                  </p>
                )}
              </Card>
            </li>
          )
        })}
      </ul>
    </SectionFrame>
  )
}
