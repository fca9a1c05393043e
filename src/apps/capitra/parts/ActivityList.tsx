/*
 * Draws activities as rows with an icon, a title, a line of details and a day, in the order
 * received. The investor of each is looked up in the shared round state, which also takes the
 * selection when a row is pressed and the caller gave no handler of its own. An empty list becomes
 * a hint.
 */
import { History } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { useMoney } from './money.ts'
import { activityStyle } from './styles.ts'

interface ActivityListProps {
  activities: readonly FundraiseActivity[]
  /** Left out where all are of one investor. */
  hasNames?: boolean
  /** A press on one. */
  onOpen?: (activity: FundraiseActivity) => void
}

/** What happened, in the order that is given. */
export function ActivityList({ activities, hasNames = true, onOpen }: ActivityListProps) {
  const { investorOf, setSelectedInvestorId } = useFundraiseState()
  const { shortDay } = useNotation()
  const { money } = useMoney()
  if (activities.length === 0) {
    return (
      <EmptyHint
        icon={History}
        title="Nothing logged yet"
        hint="Calls, meetings and letters stand here."
      />
    )
  }
  return (
    <ul className="flex flex-col">
      {activities.map((activity) => {
        const { id, type, title, summary, date, investorId, amount } = activity
        const { icon: Icon, color, tint, label } = activityStyle(type)
        const investor = investorOf(investorId)
        // The caller's handler comes first, then the investor's panel. With neither a handler nor
        // a known investor this is undefined, and the title is drawn as plain text instead of a
        // button.
        const open = onOpen ?? (investor && (() => setSelectedInvestorId(investor.id)))
        // Prefers the firm to the person's name. It is false where names are left out, and the
        // filter below drops it.
        const who = hasNames && (investor?.firm ?? investor?.name)
        // The button's after element is stretched over the whole row, which is relative for that
        // purpose, so a press beside the title counts too. In the line below, empty parts are
        // dropped before joining, and the type's label steps in if none is left. The amount is
        // compared with undefined so that 0 is still written as money.
        return (
          <li
            key={id}
            className="relative -mx-2 flex min-w-0 items-start gap-3 rounded-md px-2 py-1.5 hover:bg-accent/60"
          >
            <span
              title={label}
              className={cn(
                'mt-0.5 flex size-7 shrink-0 items-center justify-center rounded-md',
                color,
                tint,
              )}
            >
              <Icon aria-hidden className="size-3.5" />
            </span>
            <div className="min-w-0 flex-1">
              {open ? (
                <button
                  type="button"
                  className="wrap-anywhere text-left after:absolute after:inset-0 after:rounded-md"
                  onClick={() => open(activity)}
                >
                  {title}
                </button>
              ) : (
                <p className="wrap-anywhere">{title}</p>
              )}
              <p className="truncate text-muted-foreground text-xs">
                {[who, amount !== undefined && money(amount), summary]
                  .filter(Boolean)
                  .join(' · ') || label}
              </p>
            </div>
            <time
              dateTime={date}
              className="shrink-0 pt-0.5 text-muted-foreground text-xs tabular-nums"
            >
              {shortDay(date)}
            </time>
          </li>
        )
      })}
    </ul>
  )
}
