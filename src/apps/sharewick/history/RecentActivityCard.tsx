import { ArrowRight } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { plural } from '#lib/text.ts'
import { type EquityAuditEntry, useAuditLog } from '../records/auditLog.ts'
import { actionLook, performerOf, words } from './auditWords.ts'

interface RecentActivityCardProps {
  companyId: string
  limit?: number
  onViewAll?: () => void
}

/** The latest changes of the company's records, and whose they were. */
export function RecentActivityCard({ companyId, limit = 6, onViewAll }: RecentActivityCardProps) {
  const { entries, isLoading, query } = useAuditLog(companyId)
  return (
    <Card className="p-0">
      <header className="flex h-11 items-center justify-between pr-2 pl-4">
        <h2 className="font-semibold">Recent Activity</h2>
        {onViewAll && (
          <Button variant="ghost" size="sm" onClick={onViewAll}>
            View all <ArrowRight aria-hidden />
          </Button>
        )}
      </header>
      {query.error && !query.data ? (
        <LoadFailure error={query.error} onRetry={query.refetch} />
      ) : entries.length === 0 ? (
        <p className="px-4 pb-4 text-muted-foreground">
          {isLoading ? 'Loading…' : 'No activity recorded yet.'}
        </p>
      ) : (
        <ol className="divide-y border-t">
          {entries.slice(0, limit).map((entry, position) => (
            <ActivityRow key={entry.id} entry={entry} position={position} />
          ))}
        </ol>
      )}
    </Card>
  )
}

function ActivityRow({ entry, position }: { entry: EquityAuditEntry; position: number }) {
  const { label, icon: Icon, tone } = actionLook(entry.action)
  const fields = entry.changed_fields.length
  return (
    <li
      className="flex animate-rise items-center gap-3 px-4 py-2"
      style={{ animationDelay: `${position * 30}ms` }}
    >
      <Badge tone={tone} className="size-7 justify-center">
        <Icon aria-hidden className="size-3.5" />
      </Badge>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-medium">{words(entry.entity_type)}</span>
          <Badge tone={tone}>{label}</Badge>
          {entry.action === 'update' && fields > 0 && (
            <span className="text-muted-foreground text-xs">{plural(fields, 'field')}</span>
          )}
        </p>
        {entry.summary && <p className="truncate text-muted-foreground">{entry.summary}</p>}
      </div>
      <p className="max-w-2/5 shrink-0 wrap-anywhere text-right text-muted-foreground text-xs">
        {performerOf(entry)}
        <time dateTime={entry.created_at} className="block">
          {timeAgo(entry.created_at, new Date())}
        </time>
      </p>
    </li>
  )
}
