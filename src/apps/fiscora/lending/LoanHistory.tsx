import type { ReactNode } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import type { LoanApplication, LoanDecision } from './loans.ts'

interface LoanHistoryProps {
  loan: LoanApplication
  decisions: readonly LoanDecision[]
}

/** What happened to an application, the latest first. */
export function LoanHistory({ loan, decisions }: LoanHistoryProps) {
  const { moment } = useFinanceFormats()
  const person = usePeople([loan.created_by, ...decisions.map(({ reviewer_id }) => reviewer_id)])
  const events = [
    ...decisions.map(({ id, created_at, reviewer_id, to_status, notes }) => ({
      id,
      at: created_at,
      who: reviewer_id,
      what: <LoanStatusBadge status={to_status} />,
      notes,
    })),
    ...(loan.submitted_at
      ? [{ id: 'in', at: loan.submitted_at, who: loan.created_by, what: 'Handed in', notes: null }]
      : []),
    { id: 'made', at: loan.created_at, who: loan.created_by, what: 'Begun', notes: null },
  ].sort((a, b) => Date.parse(b.at) - Date.parse(a.at)) satisfies { what: ReactNode }[]
  return (
    <section aria-label="History" className="grid gap-3 rounded-lg border bg-card p-4">
      <h3 className="font-semibold">History</h3>
      <ol className="grid gap-3">
        {events.map(({ id, at, who, what, notes }) => (
          <li key={id} className="border-l-2 pl-3">
            <p>{what}</p>
            <p className="text-muted-foreground text-xs">
              {[person(who).name, moment(at)].filter(Boolean).join(', ')}
            </p>
            {notes && <p className="mt-1 whitespace-pre-line break-words">{notes}</p>}
          </li>
        ))}
      </ol>
    </section>
  )
}
