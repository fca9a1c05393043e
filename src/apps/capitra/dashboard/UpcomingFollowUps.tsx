/*
 * Lists the open investors with the five earliest follow-up dates, each with a badge that sets the
 * date against today. It renders nothing when no open investor has a date.
 */
import { Panel } from '#core/ui/Panel.tsx'
import { stageLabel } from '#lib/fundraising/records.ts'
import { DueBadge } from '../parts/DueBadge.tsx'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** The five most pressing follow-ups that were planned; nothing while there are none. */
export function UpcomingFollowUps() {
  const { openInvestors, today } = useFundraiseState()
  // Investors without a date drop out here, which also lets `day` count as set from then on.
  // Earliest comes first, so overdue dates lead and are the last to be cut.
  const planned = openInvestors
    .flatMap((investor) =>
      investor.nextFollowUpDate ? { investor, day: investor.nextFollowUpDate } : [],
    )
    .sort((a, b) => (a.day < b.day ? -1 : a.day > b.day ? 1 : 0))
    .slice(0, 5)
  if (planned.length === 0) return null
  return (
    <Panel title="Follow-ups">
      <ul className="flex flex-col">
        {planned.map(({ investor, day }) => (
          <InvestorRow
            key={investor.id}
            investor={investor}
            detail={investor.firm ?? stageLabel(investor.stage)}
          >
            <DueBadge day={day} today={today} />
          </InvestorRow>
        ))}
      </ul>
    </Panel>
  )
}
