import { History, MapPin } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { readFilled, readObject } from '#lib/read.ts'
import { auditActionLabel } from '#lib/signing/auditActions.ts'
import type { SigningAuditEntry } from '../../records/audit.ts'
import type { Signer } from '../../records/signers.ts'
import { IpAddress } from './EngagementTimeline.tsx'

const done = 'var(--success)'
const bad = 'var(--destructive)'
const colors: Record<string, string> = {
  sent: 'var(--primary)',
  delivered: 'var(--primary)',
  reminder_sent: 'var(--warning)',
  link_copied: 'var(--warning)',
  signed: done,
  signed_in_person: done,
  completed: done,
  completed_in_person: done,
  declined: bad,
  voided: bad,
  expired: bad,
}

/** The colleague who did it, where it was one. */
const memberOf = ({ metadata }: SigningAuditEntry) => readFilled(readObject(metadata).user_id)

interface AgreementTimelineProps {
  createdBy: string | null
  query: QueryState<SigningAuditEntry[]>
  signers: readonly Signer[]
}

/** What happened to the agreement, as it was written down. */
export function AgreementTimeline({ createdBy, query, signers }: AgreementTimelineProps) {
  const members = query.data?.map(memberOf) ?? []
  const nameOf = usePeople([...members, createdBy])
  const actor = (entry: SigningAuditEntry) => {
    const member = memberOf(entry) ?? (entry.action === 'created' ? createdBy : null)
    const signer = signers.find(({ id }) => id === entry.signer_id)
    if (member) return `by ${nameOf(member).name}`
    // A letter has a signer too, who only gets it.
    const isLetter = ['delivered', 'reminder_sent'].includes(entry.action)
    return signer ? `${isLetter ? 'to' : 'by'} ${signer.name}` : ''
  }
  return (
    <QueryView
      query={query}
      failure="The history could not be loaded."
      empty={
        <EmptyHint icon={History} title="No activity recorded" hint="Every step shows here." />
      }
    >
      {(entries) => (
        <ol className="ml-1 border-l">
          {entries.map((entry) => {
            const { id, action, created_at, geolocation, ip_address } = entry
            const color = colors[action] ?? 'var(--muted-foreground)'
            const place = typeof geolocation === 'string' ? geolocation : null
            return (
              <li key={id} className="relative pb-4 pl-5">
                <span
                  aria-hidden
                  className="absolute top-1.5 -left-1 size-2 rounded-full"
                  style={{ background: color }}
                />
                <p>
                  <span className="font-medium" style={{ color }}>
                    {auditActionLabel(action)}
                  </span>{' '}
                  <span className="text-muted-foreground">{actor(entry)}</span>
                </p>
                <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
                  <time dateTime={created_at}>
                    {formatEventTime(created_at, new Date()).absolute}
                  </time>
                  {place && (
                    <span className="inline-flex items-center gap-1">
                      <MapPin aria-hidden className="size-3" /> {place}
                    </span>
                  )}
                  {ip_address && <IpAddress address={ip_address} />}
                </p>
              </li>
            )
          })}
        </ol>
      )}
    </QueryView>
  )
}
