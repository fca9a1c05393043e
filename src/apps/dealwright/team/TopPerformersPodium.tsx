/*
 * Draws the first three of a list as a podium, with the winner in the middle. The list must come
 * sorted from the best down, since places only picks positions from it and compares nothing.
 * Revenue and win rate are shown whatever figure the list was sorted by.
 */
import { Award, Crown, type LucideIcon, Medal } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import type { MemberStats } from '#lib/deals/teamFigures.ts'
import { Panel } from '../analytics/Panel.tsx'
import { useShortMoney } from '../parts/money.ts'

interface Place {
  /**
   * Index into best, counted from 0; the text for screen readers adds 1. That text matters because
   * the list runs second, first, third.
   */
  place: number
  color: string
  /**
   * In pixels, as React reads a plain number in a style.
   */
  height: number
  icon: LucideIcon
}

/** From left to right. */
const places: Place[] = [
  { place: 1, color: '#94a3b8', height: 80, icon: Medal },
  { place: 0, color: '#f59e0b', height: 112, icon: Crown },
  { place: 2, color: '#cd7f32', height: 64, icon: Award },
]

/** The three best, once there are three. */
export function TopPerformersPodium({ best }: { best: readonly MemberStats[] }) {
  // Called before the early return, because hooks must run in every render, even when the team is
  // too small for a podium.
  const money = useShortMoney()
  // This check is what the non-null assertion below rests on: with three entries, the indexes 0 to
  // 2 all exist.
  if (best.length < 3) return null
  return (
    <Panel title="Top Performers">
      <ol className="flex items-end justify-center gap-2 sm:gap-6">
        {places.map(({ place, color, height, icon: Icon }) => {
          const { member, wonRevenue, winRate } = best[place]!
          return (
            <li key={member.userId} className="flex w-36 min-w-0 flex-col items-center text-center">
              <span className="relative rounded-full border-2 p-0.5" style={{ borderColor: color }}>
                <Avatar name={member.displayName} src={member.avatarUrl} className="size-12" />
                <span
                  className="absolute -top-1 -right-1 flex size-5 items-center justify-center rounded-full text-black"
                  style={{ background: color }}
                >
                  <Icon aria-hidden className="size-3" />
                  <span className="sr-only">Place {place + 1}</span>
                </span>
              </span>
              <span className="mt-2 max-w-full truncate font-medium">{member.displayName}</span>
              <span className="font-bold tabular-nums">{money(wonRevenue)}</span>
              <span className="mb-2 text-muted-foreground text-xs">{winRate}% win rate</span>
              <span
                aria-hidden
                className="w-full rounded-t-md border-t-3"
                style={{
                  height,
                  borderColor: color,
                  background: `color-mix(in oklab, ${color} 12%, transparent)`,
                }}
              />
            </li>
          )
        })}
      </ol>
    </Panel>
  )
}
