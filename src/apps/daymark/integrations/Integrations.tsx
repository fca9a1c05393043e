/*
 * Shows a card for each calendar and video service, from which the reader connects or disconnects
 * it. Two sources are joined for every card: the reader's own connections, and the list of
 * providers that can be connected here. "Connect" leads away to the provider's sign-in, and
 * `useFinishedConnecting` completes the connection when the reader lands on this screen again.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarDays, type LucideIcon, Video } from 'lucide-react'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDaymark } from '../parts/useDaymark.ts'
import { type Connection, connections } from '../records/preferences.ts'
import { beginConnecting, type Provider, useFinishedConnecting } from './useConnecting.ts'

/**
 * The answer counts as fresh for five minutes (5 × 60,000 ms), so returning to the screen within
 * that time does not ask again.
 */
const offered = tableQuery({
  key: ['daymark-connections-offered'],
  tables: [],
  staleTime: 5 * 60_000,
  // An answer without a list becomes an empty one, which marks each provider as not offered. That
  // differs from undefined, which means that no answer is there yet.
  read: async (signal) =>
    (await callFunction('daymark-connect', { action: 'offered' }, signal)).offered ?? [],
})

interface Service {
  provider: Provider
  /**
   * Google and Microsoft each appear in both lists, so the provider alone does not identify a
   * card. This field decides which flag of a connection counts for it.
   */
  use: 'calendar' | 'video'
  title: string
  purpose: string
}

const calendarServices: Service[] = [
  {
    provider: 'google',
    use: 'calendar',
    title: 'Google Calendar',
    purpose: 'Keeps the hours free at which you are busy there.',
  },
  {
    provider: 'microsoft',
    use: 'calendar',
    title: 'Microsoft Outlook',
    purpose: 'Keeps the hours free at which you are busy there.',
  },
]
const videoServices: Service[] = [
  {
    provider: 'google',
    use: 'video',
    title: 'Google Meet',
    purpose: 'A link of its own for each booking.',
  },
  {
    provider: 'microsoft',
    use: 'video',
    title: 'Microsoft Teams',
    purpose: 'A link of its own for each booking.',
  },
  { provider: 'zoom', use: 'video', title: 'Zoom', purpose: 'A link of its own for each booking.' },
]

/** Calendars and video services that the reader uses elsewhere. */
export default function Integrations() {
  // Runs on this screen because the sign-in returns to the address it was started from.
  useFinishedConnecting()
  const { userId } = useDaymark()
  const { query } = connections.useList(userId)
  // Stays undefined until the list has arrived, and the cards treat that differently from a
  // provider missing in it.
  const { data: ready } = useQuery(offered)
  // Draws one group of cards. A card takes the first row with its provider and the flag for its
  // use, so a single Google row with both `has_calendar` and `has_video` fills the cards of Google
  // Calendar and Google Meet alike.
  const cards = (services: Service[], icon: LucideIcon) => (
    <QueryView query={query} failure="Your connections could not be loaded.">
      {(rows) => (
        <div className="grid gap-3 @2xl/view:grid-cols-2">
          {services.map((service) => (
            <ConnectionCard
              key={service.title}
              service={service}
              icon={icon}
              isOffered={ready?.includes(service.provider)}
              connection={rows.find(
                (row) =>
                  row.provider === service.provider &&
                  (service.use === 'calendar' ? row.has_calendar : row.has_video),
              )}
            />
          ))}
        </div>
      )}
    </QueryView>
  )
  return (
    <div className="flex max-w-4xl flex-col gap-8">
      <Section
        title="Calendar Sync"
        description="We read when you are busy, and keep that alone: never with what, and never with whom."
      >
        {cards(calendarServices, CalendarDays)}
      </Section>
      <Section title="Video Conferencing">{cards(videoServices, Video)}</Section>
    </div>
  )
}

interface ConnectionCardProps {
  service: Service
  icon: LucideIcon
  /**
   * True enables "Connect", false replaces it with a note, and undefined shows the button disabled
   * while this is unknown.
   */
  isOffered: boolean | undefined
  connection: Connection | undefined
}

/**
 * A connection takes precedence over `isOffered`: one that exists can be disconnected even if its
 * provider is no longer offered. In the text, an error comes before the address, and the purpose
 * appears only without a connection.
 */
function ConnectionCard({ service, icon: Icon, isOffered, connection }: ConnectionCardProps) {
  const { shortMoment } = useNotation()
  const { provider, use, title, purpose } = service
  const disconnect = async () => {
    // The button stands only on connected cards; this check also tells the compiler that
    // `connection` is there for the lines below.
    if (!connection) return
    // `||` makes an empty address fall back to the service's title, as a missing one does.
    const agreed = await confirm({
      title: `Disconnect ${connection.address || title}?`,
      description:
        'Guests can then book hours at which you are busy there, and get no links of its video calls.',
      confirmLabel: 'Disconnect',
      destructive: true,
    })
    // Removes the whole row, so where it fills both a calendar and a video card, both lose their
    // connection. The question above names both effects for that reason.
    if (agreed) await connections.remove(connection.id)
  }
  return (
    <Card className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <p className="min-w-0 flex-1 truncate font-medium">{title}</p>
        {connection && (
          <StatusBadge tone={connection.error ? 'warning' : 'success'}>
            {connection.error ? 'Not reached' : 'Connected'}
          </StatusBadge>
        )}
      </div>
      <p className="text-muted-foreground">
        {connection?.error
          ? `${connection.error} What we knew of it holds until it answers.`
          : connection
            ? connection.address
            : purpose}
      </p>
      {connection && use === 'calendar' && (
        <Switch
          label="Show its events and keep their hours free"
          description={
            connection.read_at ? `Last read ${shortMoment(connection.read_at)}` : 'It is being read'
          }
          checked={connection.sync_enabled}
          onCheckedChange={(sync_enabled) =>
            void connections.update({ id: connection.id, sync_enabled })
          }
        />
      )}
      <div className="mt-auto pt-1">
        {connection ? (
          <Button variant="ghost" size="sm" onClick={disconnect}>
            Disconnect
          </Button>
        ) : isOffered === false ? (
          <p className="text-muted-foreground text-xs">
            Not set up here. Whoever runs this system can name an app registration in its settings.
          </p>
        ) : (
          <Button
            variant="outline"
            size="sm"
            disabled={!isOffered}
            onClick={() => beginConnecting(provider)}
          >
            Connect
          </Button>
        )}
      </div>
    </Card>
  )
}
