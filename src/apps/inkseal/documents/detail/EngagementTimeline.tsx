import { Activity, Globe, MailOpen, MousePointerClick, PenLine, Timer } from 'lucide-react'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import type { Icon } from '#core/ui/icon.ts'
import { readFilled, readObject } from '#lib/read.ts'
import type { SignerEvent } from '../../records/signerEvents.ts'
import { signerColor } from '../../records/signerPalette.ts'
import type { Signer } from '../../records/signers.ts'

const looks: Record<string, { icon: Icon; label: string; ink: string }> = {
  email_opened: { icon: MailOpen, label: 'Opened the e-mail', ink: 'text-primary' },
  link_clicked: { icon: MousePointerClick, label: 'Opened the link', ink: 'text-primary' },
  time_on_page: { icon: Timer, label: 'Read the agreement', ink: 'text-warning' },
  field_filled: { icon: PenLine, label: 'Filled a field', ink: 'text-success' },
}
const otherLook = { icon: Activity, label: 'Was active', ink: 'text-muted-foreground' }

interface EngagementTimelineProps {
  /** The oldest first. */
  events: readonly SignerEvent[]
  signers: readonly Signer[]
}

/** What signers did with the agreement before they signed, the latest first. */
export function EngagementTimeline({ events, signers }: EngagementTimelineProps) {
  if (events.length === 0) {
    return (
      <EmptyHint
        icon={Activity}
        title="No engagement events yet"
        hint="Events will appear as signers interact with the document"
      />
    )
  }
  const now = new Date()
  return (
    <ol className="flex flex-col gap-3">
      {events.toReversed().map((event) => {
        const { icon: Icon, label, ink } = looks[event.event_type] ?? otherLook
        const position = signers.findIndex(({ id }) => id === event.signer_id)
        const { absolute, relative } = formatEventTime(event.created_at, now)
        const metadata = readObject(event.metadata)
        const filled = event.event_type === 'field_filled' && readFilled(metadata.field_label)
        const seconds = event.event_type === 'time_on_page' && Number(metadata.seconds)
        return (
          <li key={event.id} className="flex gap-3">
            <span className="grid size-7 shrink-0 place-items-center rounded-md bg-muted">
              <Icon aria-hidden className={`size-3.5 ${ink}`} />
            </span>
            <div className="min-w-0 flex-1">
              <p>
                {label}
                {position >= 0 && (
                  <>
                    {' by '}
                    <span style={{ color: signerColor(position).text }}>
                      {signers[position]?.name}
                    </span>
                  </>
                )}
              </p>
              <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
                <span>{relative}</span>
                <time dateTime={event.created_at} className="max-md:hidden">
                  {absolute}
                </time>
                {event.ip_address && <IpAddress address={event.ip_address} />}
                {filled && <span>"{filled}"</span>}
                {Boolean(seconds) && <span>{seconds}s</span>}
              </p>
            </div>
          </li>
        )
      })}
    </ol>
  )
}

export const IpAddress = ({ address }: { address: string }) => (
  <span className="inline-flex items-center gap-1">
    <Globe aria-hidden className="size-3" /> {address}
  </span>
)
