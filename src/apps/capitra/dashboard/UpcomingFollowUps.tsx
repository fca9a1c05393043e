import { Badge } from '#core/ui/Badge.tsx'
import { daysBetween } from '#lib/day.ts'
import { stageLabel } from '#lib/fundraising/records.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { Panel } from '../parts/Panel.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** The five most pressing follow-ups that were planned; nothing while there are none. */
export function UpcomingFollowUps() {
  const { openInvestors, today } = useFundraiseState()
  const planned = openInvestors
    .flatMap((investor) =>
      investor.nextFollowUpDate
        ? { investor, days: daysBetween(today, investor.nextFollowUpDate) }
        : [],
    )
    .sort((a, b) => a.days - b.days)
    .slice(0, 5)
  if (planned.length === 0) return null
  return (
    <Panel title="Follow-ups">
      <ul className="flex flex-col">
        {planned.map(({ investor, days }) => (
          <InvestorRow
            key={investor.id}
            investor={investor}
            detail={investor.firm ?? stageLabel(investor.stage)}
          >
            <Badge
              tone={
                days < 0 ? 'destructive' : days === 0 ? 'warning' : days < 3 ? 'primary' : 'neutral'
              }
            >
              {days < 0 ? `${-days}d overdue` : days === 0 ? 'Today' : `in ${days}d`}
            </Badge>
          </InvestorRow>
        ))}
      </ul>
    </Panel>
  )
}
