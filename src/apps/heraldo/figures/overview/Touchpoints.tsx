import { useQuery } from '@tanstack/react-query'
import {
  Activity,
  Ban,
  CheckCheck,
  ClipboardPen,
  DoorOpen,
  MailOpen,
  MailX,
  MousePointerClick,
  Send,
  ShoppingBag,
} from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { formatCurrencyValue } from '#lib/money.ts'
import { relativeTime } from '../../parts/relativeTime.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { buildStreamInsights, maskEmail } from '../delivery/deliveryRules.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { countryName, normaliseDevice } from '../times/timeRules.ts'

const kinds = {
  sent: { label: 'Sent', icon: Send, ink: 'text-primary' },
  delivered: { label: 'Delivered', icon: CheckCheck, ink: 'text-success' },
  opened: { label: 'Opened', icon: MailOpen, ink: 'text-chart-4' },
  clicked: { label: 'Clicked', icon: MousePointerClick, ink: 'text-success' },
  bounced: { label: 'Bounced', icon: MailX, ink: 'text-destructive' },
  unsubscribed: { label: 'Unsubs', icon: DoorOpen, ink: 'text-warning' },
  complained: { label: 'Complaints', icon: Ban, ink: 'text-destructive' },
  bought: { label: 'Purchases', icon: ShoppingBag, ink: 'text-success' },
  joined: { label: 'Forms', icon: ClipboardPen, ink: 'text-primary' },
}
type Kind = keyof typeof kinds
/** A mail that was sent stands in the list once, unless only those that arrived are asked for. */
const all = (Object.keys(kinds) as Kind[]).filter((kind) => kind !== 'delivered')

const most = 100

const touchpointsOf = (workspaceId: string | undefined, chosen: Kind[], pages: number) =>
  tableQuery({
    key: ['heraldo-touchpoints', workspaceId ?? null, chosen, pages],
    tables: [
      'heraldo_sends',
      'heraldo_open_events',
      'heraldo_link_clicks',
      'heraldo_activity_feed',
      'heraldo_events',
      'heraldo_audience_subscribers',
    ],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_touchpoints', {
        p_workspace_id: workspaceId ?? '',
        p_kinds: chosen,
        p_most: pages * most,
      }),
  })

interface TouchpointsProps {
  /** For a screen that others may see over a shoulder. */
  isMasked?: boolean
}

function Touchpoints({ isMasked }: TouchpointsProps) {
  const { workspaceId } = useMarketing()
  const [kind, setKind] = useState<'' | Kind>('')
  const [pages, setPages] = useState(1)
  const query = useQuery({
    ...touchpointsOf(workspaceId, kind ? [kind] : all, pages),
    placeholderData: (before) => before,
  })
  useLiveRows('heraldo-stream-', ['heraldo_activity_feed'], 'workspace_id', workspaceId)
  return (
    <>
      <SegmentedControl
        label="Kind"
        value={kind}
        onValueChange={(next) => {
          setKind(next)
          setPages(1)
        }}
        options={[
          { value: '' as '' | Kind, label: 'All' },
          ...(Object.keys(kinds) as Kind[]).map((value) => ({ value, label: kinds[value].label })),
        ]}
      />
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={Activity}
            title="Nothing happened yet"
            description="What readers do with your mail appears here as it happens."
          />
        }
      >
        {(events) => (
          <>
            {isMasked && <AdviceList advice={buildStreamInsights(events)} />}
            <Card className="divide-y p-0">
              {events.map((event, place) => {
                const { label, icon: Icon, ink } = kinds[event.kind as Kind] ?? kinds.sent
                const email = event.email ?? ''
                return (
                  // biome-ignore lint/suspicious/noArrayIndexKey: two opens may share a moment.
                  <div key={`${event.at} ${place}`} className="flex items-center gap-3 px-4 py-2">
                    <Icon aria-label={label} className={`size-4 shrink-0 ${ink}`} />
                    <div className="min-w-0 flex-1">
                      <p className="truncate">
                        {isMasked ? maskEmail(email) : email || '—'}{' '}
                        <span className="text-muted-foreground">{event.campaign_name}</span>
                      </p>
                      {event.about && (
                        <p className="truncate text-muted-foreground text-xs">
                          {event.kind === 'bought' ? priceOf(event.about) : event.about}
                        </p>
                      )}
                    </div>
                    {event.device && event.device !== 'Unknown' && (
                      <Badge>{normaliseDevice(event.device)}</Badge>
                    )}
                    {event.country && (
                      <span className="text-muted-foreground text-xs">
                        {countryName(event.country)}
                      </span>
                    )}
                    <span className="shrink-0 text-muted-foreground text-xs">
                      {relativeTime(event.at)}
                    </span>
                  </div>
                )
              })}
            </Card>
            {events.length >= pages * most && pages < 10 && (
              <Button
                variant="outline"
                size="sm"
                className="self-center"
                onClick={() => setPages(pages + 1)}
              >
                Show more
              </Button>
            )}
          </>
        )}
      </QueryView>
    </>
  )
}

/** A price as the database gives it: "12.5 EUR". */
function priceOf(text: string) {
  const [amount, currency = ''] = text.split(' ')
  return formatCurrencyValue(Number(amount), currency)
}

/** What happens right now, without telling who. */
export default function ActivityStream() {
  return <Touchpoints isMasked />
}

/** Everything that readers got and did, each by name. */
export function ContactTimeline() {
  return <Touchpoints />
}
