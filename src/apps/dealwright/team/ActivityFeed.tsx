/*
 * Merges the opening of deals, their closing and completed activities into one list of at most
 * twenty entries, newest first. latestOf builds it from the deals and activities, and the
 * component draws each entry as a button that opens its deal. Every entry carries the id of a deal
 * and of that deal's owner, whose name is looked up among the members.
 */
import { CirclePlus, type LucideIcon, ThumbsDown, Trophy } from 'lucide-react'
import { useMemo } from 'react'
import type { Activity, Deal } from '#lib/deals/deal.ts'
import type { TeamMember } from '#lib/deals/teamFigures.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { Nothing, Panel } from '../analytics/Panel.tsx'
import { useDesk } from '../parts/desk.ts'
import { activityLooks } from '../parts/looks.ts'

interface ActivityFeedProps {
  deals: readonly Deal[]
  activities: readonly Activity[]
  members: readonly TeamMember[]
}

interface Entry {
  id: string
  kind: Activity['type'] | 'deal_created' | 'deal_won' | 'deal_lost'
  /**
   * Compared as text, which gives the order in time only while all timestamps are written in the
   * same ISO form.
   */
  at: string
  text: string
  dealId: string
  ownerId: string
}

const dealLooks: Record<string, { icon: LucideIcon; color: string }> = {
  deal_created: { icon: CirclePlus, color: '#10b981' },
  deal_won: { icon: Trophy, color: '#10b981' },
  deal_lost: { icon: ThumbsDown, color: '#f43f5e' },
}
/**
 * Holds for each of the two sources and again for the merged list.
 */
const mostShown = 20

/** What was done lately, the newest first. */
function latestOf(deals: readonly Deal[], activities: readonly Activity[]): Entry[] {
  const byId = new Map(deals.map((deal) => [deal.id, deal]))
  const now = new Date().toISOString()
  // Sorts in place, which is harmless here: it is only given arrays freshly made by flatMap or a
  // spread, never the props.
  const newest = (entries: Entry[]) =>
    entries.sort((a, b) => (a.at < b.at ? 1 : -1)).slice(0, mostShown)
  // A deal gives one entry, or two once it is closed with a date. The suffixes keep their React
  // keys apart: a won deal with the id 7 gives 7c and 7o.
  const ofDeals = deals.flatMap(({ id, title, createdAt, closedAt, outcome, ownerId }): Entry[] => {
    const own = { dealId: id, ownerId }
    return [
      { ...own, id: `${id}c`, kind: 'deal_created', at: createdAt, text: `New deal: ${title}` },
      ...(outcome !== 'open' && closedAt
        ? [
            {
              ...own,
              id: `${id}o`,
              kind: `deal_${outcome}` as const,
              at: closedAt,
              text: `${outcome === 'won' ? 'Won' : 'Lost'}: ${title}`,
            },
          ]
        : []),
    ]
  })
  const done = activities.flatMap((activity): Entry[] => {
    const deal = byId.get(activity.dealId)
    // Leaves out activities whose deal isn't in the list, those not completed, and those with a
    // completion time still ahead.
    if (!deal || !activity.completedAt || activity.completedAt > now) return []
    const { id, type: kind, completedAt: at, title } = activity
    return [
      { id, kind, at, text: `${title} · ${deal.title}`, dealId: deal.id, ownerId: deal.ownerId },
    ]
  })
  // Cutting each source first loses nothing, since whatever is among the newest twenty of all is
  // also among the newest twenty of its own source. The last sort thus handles 40 entries at most.
  return newest([...newest(ofDeals), ...newest(done)])
}

export function ActivityFeed({ deals, activities, members }: ActivityFeedProps) {
  const { openDeal } = useDesk()
  // latestOf reads the clock only when the deals or activities change, whereas the ages shown are
  // reckoned from the time of each render.
  const entries = useMemo(() => latestOf(deals, activities), [deals, activities])
  const now = new Date()
  return (
    <Panel title="Lately">
      {entries.length === 0 && <Nothing>Nothing has been done yet.</Nothing>}
      <ul className="grid grid-cols-1 gap-x-6 @2xl/view:grid-cols-2">
        {entries.map(({ id, kind, at, text, dealId, ownerId }) => {
          // An activity's type isn't a key of dealLooks, so the lookup gives undefined and falls
          // through to activityLooks.
          const { icon: Icon, color } = dealLooks[kind] ?? activityLooks[kind as Activity['type']]
          return (
            <li key={id}>
              <button
                type="button"
                onClick={() => openDeal(dealId)}
                className="flex w-full items-center gap-3 rounded-md px-1 py-1.5 text-left hover:bg-accent"
              >
                <Icon aria-hidden className="size-4 shrink-0" style={{ color }} />
                <span className="min-w-0 flex-1">
                  <span className="block truncate">{text}</span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {members.find(({ userId }) => userId === ownerId)?.displayName ?? 'Nobody'}
                  </span>
                </span>
                <time dateTime={at} className="shrink-0 text-muted-foreground text-xs">
                  {timeAgo(at, now)}
                </time>
              </button>
            </li>
          )
        })}
      </ul>
    </Panel>
  )
}
