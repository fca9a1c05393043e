/*
 * Ranks the open investors by the day on which they should hear from the founders, and lists the
 * round's tasks below. For each investor a day and a decay are computed from their activities and
 * the facts of the round, then sorted once; the due list is a filtered part of that same order.
 * Rows open the desk's dialogs for logging a contact or writing a letter, and only for those who
 * may edit.
 */
import { CalendarPlus, CircleCheck, ListTodo, Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { defineRegister } from '#core/registers/register.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { computeFollowUpDecay, factsOf, nextContactDay } from '#lib/fundraising/followUps.ts'
import { useDesk } from '../frame/desk.ts'
import { DueBadge } from '../parts/DueBadge.tsx'
import { EntryList } from '../parts/EntryList.tsx'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { StageBadge } from '../parts/marks.tsx'
import { roundEntries } from '../records/entries.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { OutreachFigures } from './OutreachFigures.tsx'

/**
 * A task moves between two statuses, 'open' and 'done', and each can be reached only from the
 * other. The status is left out of both form and list, so it changes through the verbs “Done” and
 * “Reopen”.
 */
interface Task {
  id: string
  title: string
  /**
   * Null when no day was set, which the form allows.
   */
  due_on: string | null
  status: string
}

/** What is to be done besides letters; automations add to it. */
const tasks = defineRegister<Task>({
  id: 'round-task',
  noun: 'task',
  icon: ListTodo,
  hint: 'What you or your automations have set yourselves to do.',
  records: roundEntries<Task>('task'),
  fields: [
    { key: 'title', label: 'Task', required: true, isWide: true },
    { key: 'due_on', label: 'Due', kind: 'day' },
    { key: 'status', label: 'Status', list: false, form: false, initial: 'open' },
  ],
  statuses: {
    column: 'status',
    values: {
      open: { label: 'Open', tone: 'warning', verb: 'Reopen', from: ['done'] },
      done: { label: 'Done', tone: 'success', verb: 'Done', icon: CircleCheck, from: ['open'] },
    },
  },
})

/**
 * Serves as the first number of rows and as the step of “Show more”. With 70 rows the limit goes
 * 30, 60, 90, and the button disappears at 90.
 */
const atFirst = 30

/** Whom to write to, by the day that was agreed or on which their stage's silence runs out. */
export default function FollowUps() {
  const { openInvestors, activitiesOf, activeRound, now, today, canEdit } = useFundraiseState()
  const { ask } = useDesk()
  const [which, setWhich] = useState<'due' | 'all'>('due')
  // Kept when the user switches between due and all, so a list that was extended once stays
  // extended for both.
  const [shown, setShown] = useState(atFirst)
  // The earliest day comes first, and on the same day the higher decay rate. Given A on the 4th
  // with a rate of 10, B on the 2nd with 5 and C on the 2nd with 40, the order is C, B, A. The map
  // makes a new array, so sorting in place leaves openInvestors untouched. The memo depends on now
  // as well, because silence grows with time even when no record changes.
  const all = useMemo(
    () =>
      openInvestors
        .map((investor) => ({
          day: nextContactDay(investor),
          ...computeFollowUpDecay(
            investor,
            activitiesOf(investor.id),
            now,
            factsOf(activeRound, now),
          ),
        }))
        .sort((a, b) => (a.day < b.day ? -1 : a.day > b.day ? 1 : b.decayRate - a.decayRate)),
    [openInvestors, activitiesOf, activeRound, now],
  )
  // Today counts as due. Filtering keeps the order, so the due list needs no sort of its own, and
  // its length gives the number in the control even while fewer rows are shown.
  const due = all.filter(({ day }) => day <= today)
  const rows = which === 'due' ? due : all
  return (
    <>
      <OutreachFigures />
      <Panel
        title="Follow-ups"
        aside={
          <SegmentedControl
            label="Which"
            value={which}
            onValueChange={setWhich}
            options={[
              { value: 'due', label: `Due (${due.length})` },
              { value: 'all', label: 'All' },
            ]}
          />
        }
      >
        {rows.length === 0 ? (
          <EmptyHint
            icon={CircleCheck}
            title="Nobody is waiting"
            hint="Whoever should hear from you next appears here on the day."
          />
        ) : (
          <ul className="flex flex-col">
            {rows.slice(0, shown).map((row) => (
              <InvestorRow
                key={row.investor.id}
                investor={row.investor}
                detail={`${row.suggestedAction} · ${
                  row.investor.lastContactDate
                    ? `Last contact ${row.daysSinceContact > 0 ? `${counted(row.daysSinceContact, 'day')} ago` : 'today'}`
                    : 'Never contacted'
                }`}
              >
                <StageBadge stage={row.investor.stage} className="@max-2xl/view:hidden" />
                <DueBadge day={row.day} today={today} />
                {canEdit && (
                  <span className="relative flex gap-1">
                    <IconButton
                      icon={CalendarPlus}
                      size="icon-sm"
                      label={`Log a contact with ${row.investor.name}`}
                      onClick={() => ask({ kind: 'activity', investorId: row.investor.id })}
                    />
                    <IconButton
                      icon={Mail}
                      size="icon-sm"
                      label={`Write to ${row.investor.name}`}
                      onClick={() =>
                        ask({
                          kind: 'letter',
                          investorIds: [row.investor.id],
                          body: row.suggestedMessage,
                        })
                      }
                    />
                  </span>
                )}
              </InvestorRow>
            ))}
          </ul>
        )}
        {shown < rows.length && (
          <Button variant="outline" size="sm" onClick={() => setShown(shown + atFirst)}>
            Show more
          </Button>
        )}
      </Panel>
      <Section title="Tasks">
        <EntryList register={tasks} />
      </Section>
    </>
  )
}
