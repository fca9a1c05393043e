/*
 * Draws events as rows with an icon, a name, the campaign, and what is known of device, country
 * and time. The kind of an event picks its look from touchKinds, which also gives other screens
 * the kinds to filter by. Rows keep the order in which they are handed over; nothing is sorted
 * here.
 */
import {
  Ban,
  CheckCheck,
  ClipboardPen,
  DoorOpen,
  MailOpen,
  MailX,
  MousePointerClick,
  Send,
  ShoppingBag,
  Undo2,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { writeMoney } from '#core/ui/notation.ts'
import { relativeTime } from '../../parts/relativeTime.ts'
import { countryName, normaliseDevice } from '../times/timeRules.ts'

/** What can happen, each with its name in a list, and where one is chosen. */
export const touchKinds = {
  sent: { label: 'Sent', many: 'Sent', icon: Send, ink: 'text-primary' },
  delivered: { label: 'Delivered', many: 'Delivered', icon: CheckCheck, ink: 'text-success' },
  opened: { label: 'Opened', many: 'Opened', icon: MailOpen, ink: 'text-chart-4' },
  clicked: { label: 'Clicked', many: 'Clicked', icon: MousePointerClick, ink: 'text-success' },
  bounced: { label: 'Bounced', many: 'Bounced', icon: MailX, ink: 'text-destructive' },
  unsubscribed: { label: 'Unsubscribed', many: 'Unsubs', icon: DoorOpen, ink: 'text-warning' },
  complained: { label: 'Complained', many: 'Complaints', icon: Ban, ink: 'text-destructive' },
  bought: { label: 'Bought', many: 'Purchases', icon: ShoppingBag, ink: 'text-success' },
  joined: { label: 'Joined', many: 'Forms', icon: ClipboardPen, ink: 'text-primary' },
}
export type TouchKind = keyof typeof touchKinds
/**
 * Kept out of touchKinds, so it is no kind to choose: refunds are found among the purchases.
 */
const refund = { label: 'Refunded', icon: Undo2, ink: 'text-warning' }

/**
 * A purchase with a negative price, such as "-12.5 EUR", is shown as a refund. A kind that
 * touchKinds doesn't know gets the look of "sent".
 */
const lookOf = ({ kind, about }: Touch) =>
  kind === 'bought' && about?.startsWith('-')
    ? refund
    : (touchKinds[kind as TouchKind] ?? touchKinds.sent)

/** Something that happened between a workspace and a reader. */
export interface Touch {
  /**
   * A plain string and not a TouchKind, which is why lookOf needs its fallback.
   */
  kind: string
  at: string
  campaign_name?: string | null
  /** A link, a form, or a price. */
  about?: string | null
  /**
   * "Unknown" is treated like a missing device and gets no badge.
   */
  device?: string | null
  country?: string | null
}

interface TouchListProps<Event> {
  events: readonly Event[]
  /** Who it was, where the list is about several. */
  nameOf?: (event: Event) => string
}

/** What happened, the latest first. */
export const TouchList = <Event extends Touch>({ events, nameOf }: TouchListProps<Event>) =>
  events.map((event, place) => {
    // The label names the icon for screen readers, and stands in the row as its text where no
    // nameOf is given.
    const { label, icon: Icon, ink } = lookOf(event)
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: two opens may share a moment.
      <div key={`${event.at} ${place}`} className="flex items-center gap-3 px-4 py-2">
        <Icon aria-label={label} className={`size-4 shrink-0 ${ink}`} />
        <div className="min-w-0 flex-1">
          <p className="truncate">
            {nameOf?.(event) ?? label}{' '}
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
          <span className="text-muted-foreground text-xs">{countryName(event.country)}</span>
        )}
        <span title={writeMoment(event.at)} className="shrink-0 text-muted-foreground text-xs">
          {relativeTime(event.at)}
        </span>
      </div>
    )
  })

/** A price as the database gives it: "12.5 EUR". */
function priceOf(text: string) {
  // "12.5 EUR" splits into "12.5" and "EUR"; the amount becomes a number and keeps its sign, so a
  // refund shows as a negative price.
  const [amount, currency = ''] = text.split(' ')
  return writeMoney(Number(amount), currency)
}
