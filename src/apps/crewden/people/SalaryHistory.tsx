/*
 * Lists somebody's salaries with the latest first day on top, and marks the one in force and those
 * still to come. Only a planned one can be taken back, by somebody who edits pay and on whose own
 * record others don't decide.
 */
import { useQuery } from '@tanstack/react-query'
import { Undo2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation, writeMoney } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { localToday } from '#lib/day.ts'
import { dropSalary, hasLeft, salariesOf, type WholePerson } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'

/** What somebody earns, from which day on, and what was decided for later. */
export function SalaryHistory({ person }: { person: WholePerson }) {
  const { me } = useCrew()
  const { day: writeDay } = useNotation()
  const salaries = useQuery(salariesOf(person.id)).data ?? []
  const today = localToday()
  if (salaries.length === 0) return null
  // Needs the order of `salariesOf`, latest first: the first entry that has begun is then the one
  // in force. If today is 2027-04-10 and entries start on 2027-05-01, 2027-03-01 and 2026-01-01,
  // the first is passed over and 2027-03-01 is found. In another order an outdated salary could be
  // marked. Nothing is marked for somebody who has left, or while all entries lie ahead.
  const current = hasLeft(person) ? undefined : salaries.find(({ from_day }) => from_day <= today)
  return (
    <Section title="Salary" description="A month, before anything is taken off.">
      <ul className="flex flex-col divide-y rounded-lg border bg-card">
        {salaries.map((salary) => (
          <li key={salary.id} className="flex min-h-9 items-center gap-3 px-3">
            <span className="w-28 text-muted-foreground">{writeDay(salary.from_day)}</span>
            <span className="w-32 text-right tabular-nums">
              {writeMoney(Number(salary.salary), salary.currency)}
            </span>
            <span className="min-w-0 flex-1 truncate text-muted-foreground">{salary.reason}</span>
            {salary === current && <Badge tone="success">Now</Badge>}
            {salary.from_day > today && <Badge tone="primary">Planned</Badge>}
            {salary.from_day > today && me.edits_pay && !me.judged.includes(person.id) && (
              <IconButton
                icon={Undo2}
                label="Take back"
                size="icon-sm"
                onClick={() => dropSalary(salary.id)}
              />
            )}
          </li>
        ))}
      </ul>
    </Section>
  )
}
