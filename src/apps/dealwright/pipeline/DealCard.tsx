/*
 * Draws one deal as a card: its title, its value and whichever details `fields` asks for.
 * Everything arrives through props, since the board looks up health, score and engagement by the
 * deal's id and passes undefined where it has none. A score shows whenever there is one, whatever
 * `fields` says; the other extras wait for their field to be switched on.
 */
import { CalendarDays, CircleAlert, Sparkles } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeShortDay } from '#core/ui/notation.ts'
import { CardTitle } from '#core/views/CardTitle.tsx'
import type { Day } from '#lib/day.ts'
import { priorityLooks } from '#lib/deals/board.ts'
import { type Deal, isOverdue } from '#lib/deals/deal.ts'
import type { DealEngagement } from '#lib/deals/engagement.ts'
import { type DealHealth, worryOf } from '#lib/deals/health.ts'
import { EngagementMark } from '../parts/EngagementMark.tsx'
import { Labels } from '../parts/Labels.tsx'
import type { CardField } from './useBoardPrefs.ts'
import type { DealScore } from './useDealScores.ts'

interface DealCardProps {
  deal: Deal
  /**
   * Called with the deal's own value and currency, not with what `amountOf` gives for the sums in
   * the column's head.
   */
  money: (value: number, currency: string) => string
  /**
   * Undefined while the activities are still loading, as the board hands out an empty map until
   * then, so no warning shows in that time.
   */
  health: DealHealth | undefined
  score: DealScore | undefined
  engagement: DealEngagement | undefined
  /**
   * Handed in rather than read here, so that the cards of one board judge lateness by the same
   * day.
   */
  today: Day
  /** What people want to see beside title and value. */
  fields: readonly CardField[]
}

export function DealCard(props: DealCardProps) {
  const { deal, money, health, score, engagement, today, fields } = props
  const { title, value, currency, companyName, contactName, expectedCloseDate, labels } = deal
  // Drives both the colour of the date and the hidden "Overdue:", as colour alone tells a screen
  // reader nothing.
  const isLate = isOverdue(deal, today)
  const has = (field: CardField) => fields.includes(field)
  // Truthy only where `health` is there, which is why the tooltip below can read `health.factors`
  // without a check of its own. The label comes from `worryOf`, the tooltip from the first three
  // factors with a negative impact.
  const worry = has('warning') && health && worryOf(deal, health)
  return (
    <div className="flex flex-col gap-1 px-2.5 py-2">
      <div className="flex items-start gap-2">
        <CardTitle className="line-clamp-2 min-w-0 flex-1 break-words font-medium">
          {title}
        </CardTitle>
        {has('priority') && (deal.priority === 'urgent' || deal.priority === 'high') && (
          <span
            title={`Priority: ${deal.priority}`}
            className="mt-1.5 size-2 shrink-0 rounded-full"
            style={{ background: priorityLooks[deal.priority].color }}
          />
        )}
      </div>
      {has('company') && (companyName || contactName) && (
        <span className="flex min-w-0 items-center gap-1.5 text-muted-foreground text-xs">
          <Avatar name={companyName || contactName} className="size-4 text-[8px]" />
          <span className="truncate">{companyName || contactName}</span>
        </span>
      )}
      {has('labels') && labels.length > 0 && <Labels labels={labels} />}
      <div className="flex items-center gap-2 text-xs">
        <span className="font-medium tabular-nums">{money(value, currency)}</span>
        {score && (
          <span title={score.reason} className="flex items-center gap-0.5 text-primary">
            <Sparkles aria-label="Judged" className="size-3" />
            {Math.round(score.score)}
          </span>
        )}
        {has('engagement') && <EngagementMark engagement={engagement} />}
        {worry && (
          <span
            title={health.factors
              .filter(({ impact }) => impact < 0)
              .slice(0, 3)
              .map(({ description }) => description)
              .join('\n')}
            className="flex min-w-0 items-center gap-1 text-destructive"
          >
            <CircleAlert aria-hidden className="size-3 shrink-0" />
            <span className="truncate">{worry.label}</span>
          </span>
        )}
        {has('close') && expectedCloseDate && (
          <span
            className={cn(
              'ml-auto flex shrink-0 items-center gap-1 text-muted-foreground',
              isLate && 'font-medium text-destructive',
            )}
          >
            <CalendarDays aria-hidden className="size-3" />
            {isLate && <span className="sr-only">Overdue:</span>}
            {writeShortDay(expectedCloseDate)}
          </span>
        )}
      </div>
    </div>
  )
}
