import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDate } from '#core/ui/dayText.ts'
import { type NotarizationSession, sessionLook } from './sessionStatuses.ts'

const grounds: Record<string, string> = {
  primary: 'bg-primary-tint text-primary',
  warning: 'bg-warning-tint text-warning',
  success: 'bg-success-tint text-success',
}

export function NotarizationSessionCard({ session }: { session: NotarizationSession }) {
  const { label, tone, icon: Icon } = sessionLook(session.status)
  return (
    <>
      <div className="flex items-start gap-3">
        <span
          className={cn(
            'grid size-9 shrink-0 place-items-center rounded-md',
            grounds[tone] ?? 'bg-accent text-muted-foreground',
          )}
        >
          {Icon && <Icon aria-hidden className="size-4" />}
        </span>
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{session.document_title}</p>
          <p className="truncate text-muted-foreground">
            {[session.signer_name, session.document_type].filter(Boolean).join(' · ')}
          </p>
        </div>
      </div>
      <Badge tone={tone} className="self-start">
        {label}
      </Badge>
      <p className="text-muted-foreground text-xs">
        {[
          session.notary_name,
          session.state,
          session.scheduled_at && writeDate(session.scheduled_at),
        ]
          .filter(Boolean)
          .join(' · ')}
      </p>
    </>
  )
}
