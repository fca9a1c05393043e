/*
 * Shows a table of open investors with the day by which each should be contacted, and lets the
 * user narrow it by urgency. Each investor becomes a line that joins the cadence of the stage with
 * the next contact day; the lines are sorted, then filtered for the table, while the control
 * counts all of them. Opening a row sets the shared selected investor, and the row command hands a
 * letter request to the desk.
 */
import { CircleCheck, Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Day } from '#lib/day.ts'
import { nextContactDay } from '#lib/fundraising/followUps.ts'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { useDesk } from '../../frame/desk.ts'
import { DueBadge } from '../../parts/DueBadge.tsx'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge, StageBadge } from '../../parts/marks.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { contactText } from '../contactText.ts'
import { investorColumn } from '../investorColumn.tsx'
import { NoInvestors } from '../NoInvestors.tsx'
import {
  type CadenceStatus,
  type CadenceUrgency,
  computeCadenceStatus,
} from './computeCadenceStatus.ts'

interface Line extends CadenceStatus<FundraiseInvestor> {
  /** The same day as in all other places. */
  day: Day
  /**
   * The columns stand outside the component and see only the line, so today has to travel with it.
   */
  today: Day
}

const urgencies = looksOf<CadenceUrgency>({
  overdue: { label: 'Overdue', hue: 'red' },
  due_today: { label: 'Best today', hue: 'amber' },
  due_soon: { label: 'Due soon', hue: 'blue' },
  on_track: { label: 'On track', hue: 'emerald' },
})

/** An agreed day counts before what the stage bears, and so does the day on which somebody was added. */
function lineOf(investor: FundraiseInvestor, today: Day, now: Date): Line {
  const day = nextContactDay(investor)
  const status = computeCadenceStatus(investor, now)
  // Holds also for those never contacted, whose 999 days would otherwise make them overdue at
  // every stage.
  const isOwn = investor.nextFollowUpDate || !investor.lastContactDate
  // Days are compared directly, so their order must be that of the calendar. This path knows no
  // due_soon: with a follow-up agreed for tomorrow the line is on_track, even if the stage's limit
  // has passed.
  const urgency = day < today ? 'overdue' : day === today ? 'due_today' : 'on_track'
  // The order of the spreads matters: urgency comes after status and replaces its value, or adds
  // nothing where the stage decides. Score and overdue days stay those of the stage.
  return { ...status, ...(isOwn && { urgency }), day, today }
}

/** How long each stage bears silence, and who has waited longer. */
export default function FollowUpCadence() {
  const { openInvestors, today, now, canEdit, setSelectedInvestorId } = useFundraiseState()
  const { ask } = useDesk()
  const [shown, setShown] = useState<CadenceUrgency | 'all'>('all')
  // Earlier days come first, and on the same day the higher score: a term sheet after 4 days is 2
  // over its limit and has 2 * 10 * 4 + 4 * 4 = 96.
  const lines = useMemo(
    () =>
      openInvestors
        .map((investor) => lineOf(investor, today, now))
        .sort((a, b) => (a.day === b.day ? b.score - a.score : a.day < b.day ? -1 : 1)),
    [openInvestors, today, now],
  )
  if (lines.length === 0) {
    return <NoInvestors>Who should hear from you next is worked out here.</NoInvestors>
  }
  const rows = shown === 'all' ? lines : lines.filter(({ urgency }) => urgency === shown)
  const count = (urgency: CadenceUrgency) => lines.filter((line) => line.urgency === urgency).length
  return (
    <>
      <SegmentedControl
        label="Urgency"
        options={[
          { value: 'all', label: `All ${lines.length}` },
          ...Object.entries(urgencies).map(([value, { label }]) => ({
            value: value as CadenceUrgency,
            label: `${label} ${count(value as CadenceUrgency)}`,
          })),
        ]}
        value={shown}
        onValueChange={setShown}
      />
      <DataTable
        label="Cadence"
        columns={columns}
        rows={rows}
        rowId={({ investor }) => investor.id}
        fill
        onOpen={({ investor }) => setSelectedInvestorId(investor.id)}
        rowCommands={
          canEdit
            ? ({ investor }) => [
                {
                  id: `cadence.write.${investor.id}`,
                  label: 'Write to them',
                  icon: Mail,
                  run: () => ask({ kind: 'letter', investorIds: [investor.id] }),
                },
              ]
            : undefined
        }
        empty={<EmptyState icon={CircleCheck} title="Nobody here" />}
      />
    </>
  )
}

const columns: Column<Line>[] = [
  investorColumn(),
  {
    id: 'urgency',
    header: 'Due',
    width: 110,
    sort: ({ day }) => day,
    cell: ({ urgency }) => <LookBadge look={urgencies[urgency]} />,
  },
  {
    id: 'stage',
    header: 'Stage',
    width: 140,
    sort: ({ investor }) => investor.stage,
    cell: ({ investor }) => <StageBadge stage={investor.stage} />,
  },
  {
    id: 'contact',
    header: 'Last contact',
    width: 130,
    // Investors never contacted carry 999 here and so count as the longest silence.
    sort: ({ daysSinceContact }) => daysSinceContact,
    cell: ({ investor, daysSinceContact }) => contactText(investor, daysSinceContact),
  },
  {
    id: 'ideal',
    header: 'Best after',
    width: 100,
    align: 'right',
    // The stage's figure, even where an agreed day decides the line.
    cell: ({ cadence }) => `${cadence.idealDays}d`,
  },
  {
    id: 'most',
    header: 'At the latest',
    width: 110,
    align: 'right',
    sort: ({ day }) => day,
    cell: ({ day, today }) => <DueBadge day={day} today={today} />,
  },
]
