import { CircleCheck, CircleX, type LucideIcon, RefreshCw, Send, Undo2 } from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { ConversionEvent } from '#lib/equity/history.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { useSafeConversionActivity } from './conversionRequests.ts'

const looks: Record<string, { label: string; icon: LucideIcon; tone: Tone }> = {
  requested: { label: 'Requested', icon: Send, tone: 'primary' },
  approved: { label: 'Approved', icon: CircleCheck, tone: 'success' },
  declined: { label: 'Declined', icon: CircleX, tone: 'destructive' },
  withdrawn: { label: 'Withdrawn', icon: Undo2, tone: 'neutral' },
}

/** How every conversion came about, for whoever asks later. */
export default function ConversionActivitySection() {
  const { companyId } = useEquity()
  const query = useSafeConversionActivity(companyId)
  return (
    <Section
      title="Conversion Activity"
      description="Every SAFE conversion status change — who requested, who approved, when, and why."
    >
      <QueryView
        query={query}
        failure="The conversions could not be loaded."
        empty={
          <EmptyState
            icon={RefreshCw}
            title="No SAFE has converted yet"
            description="Closing a priced round converts the SAFEs and notes."
          />
        }
      >
        {(events) => (
          <ol className="divide-y rounded-lg border bg-card">
            {events.slice(0, 200).map((event) => (
              <EventRow key={event.id} event={event} />
            ))}
          </ol>
        )}
      </QueryView>
    </Section>
  )
}

function EventRow({ event }: { event: ConversionEvent }) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const { label, icon: Icon, tone } = looks[event.type] ?? looks.requested!
  const time = formatEventTime(event.occurred_at, new Date())
  return (
    <li className="flex items-start gap-3 px-4 py-2.5">
      <Badge tone={tone} className="size-7 justify-center">
        <Icon aria-hidden className="size-4" />
      </Badge>
      <div className="min-w-0 flex-1">
        <p>
          <span className="font-medium">{event.shareholder_label}</span>
          <span className="text-muted-foreground tabular-nums">
            {' · '}
            {format.formatNumber(event.proposed_shares)} shares at{' '}
            {formatPrice(event.proposed_price_per_share)}
          </span>
        </p>
        <p className="text-muted-foreground">
          {label} by {event.actor_name || event.actor_email || 'someone who has left'}
          {event.reason && ` — ${event.reason}`}
        </p>
      </div>
      <time
        dateTime={event.occurred_at}
        title={time.absolute}
        className="shrink-0 text-muted-foreground text-xs"
      >
        {time.relative}
      </time>
    </li>
  )
}
