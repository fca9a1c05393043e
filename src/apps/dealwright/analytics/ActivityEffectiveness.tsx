/*
 * Shows, for each kind of activity, how it was used and how the deals it was about turned out. The
 * figures come ready from `computeActivityTypes`, and the rows only format them, with label, icon
 * and color taken from `activityLooks`.
 */
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { type ActivityTypeEntry, computeActivityTypes } from '#lib/deals/activityFigures.ts'
import type { Activity, Deal } from '#lib/deals/deal.ts'
import { activityLooks } from '../parts/looks.ts'
import { Panel } from './Panel.tsx'

interface ActivityEffectivenessProps {
  deals: readonly Deal[]
  activities: readonly Activity[]
}

/** Which kinds of activity go along with wins. */
export function ActivityEffectiveness({ deals, activities }: ActivityEffectivenessProps) {
  // Worked out again only when one of the two lists is replaced by a new one; a list changed in
  // place would leave the old figures standing.
  const entries = useMemo(() => computeActivityTypes(deals, activities), [deals, activities])
  return (
    <Panel title="Activity Effectiveness" note="Win rate of the deals that each kind was about">
      <ul className="divide-y">
        {entries.map((entry) => (
          <ActivityTypeRow key={entry.type} entry={entry} />
        ))}
      </ul>
    </Panel>
  )
}

/**
 * One row for one kind. The type serves as its key in the list, so the entries must hold each type
 * once.
 */
function ActivityTypeRow({ entry }: { entry: ActivityTypeEntry }) {
  // Looks are found by type, so a kind without an entry in `activityLooks` would fail right here.
  const { label, icon: Icon, color } = activityLooks[entry.type]
  const { impact } = entry
  // The rates are printed with a percent sign as they come, so they must arrive as 40 and not as
  // 0.4. An impact other than high or medium gets the neutral tone. The icon's background mixes
  // 14% of its color into the card color, so it follows the theme.
  return (
    <li className="flex items-center gap-3 py-2.5">
      <span
        className="flex size-8 items-center justify-center rounded-md"
        style={{ color, background: `color-mix(in oklab, ${color} 14%, var(--card))` }}
      >
        <Icon aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-medium">{label}</span>
          <Badge
            tone={impact === 'high' ? 'success' : impact === 'medium' ? 'warning' : 'neutral'}
            className="uppercase"
          >
            {impact} impact
          </Badge>
        </p>
        <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs tabular-nums">
          <span>{writeFigure(entry.totalCount)} total</span>
          <span>{entry.completionRate}% done</span>
          <span className="font-medium text-foreground">{entry.winRateWithActivity}% win rate</span>
          <span>{entry.avgActivitiesPerWon} avg/won</span>
        </p>
      </div>
      <p className="text-right text-xs tabular-nums">
        {entry.wonDeals}W / {entry.lostDeals}L
        <br />
        <span className="text-muted-foreground">{writeFigure(entry.associatedDeals)} deals</span>
      </p>
    </li>
  )
}
