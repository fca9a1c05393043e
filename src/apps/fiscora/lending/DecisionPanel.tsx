import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import type { LoanStatus } from '#lib/lending/loanStatus.ts'
import { type LoanApplication, useRecordLoanDecision } from './loans.ts'

const verbs: Partial<Record<LoanStatus, string>> = {
  under_review: 'Start review',
  additional_info: 'Ask for more info',
  approved: 'Approve',
  rejected: 'Reject',
}

interface DecisionPanelProps {
  loan: LoanApplication
  /** The statuses that this user can take the application to. */
  steps: readonly LoanStatus[]
}

/** Where a reviewer decides, with the words that the applicant gets along with it. */
export function DecisionPanel({ loan, steps }: DecisionPanelProps) {
  const record = useRecordLoanDecision()
  const [notes, setNotes] = useState('')
  const [mistake, setMistake] = useState<string>()
  const [busy, run] = useBusy()
  const isClosed = loan.status === 'approved' || loan.status === 'rejected'
  const decide = (to_status: LoanStatus) => {
    // A question without words leaves the applicant guessing.
    const lacksWords = to_status === 'additional_info' && !notes.trim()
    setMistake(lacksWords ? 'Say what is missing' : undefined)
    if (lacksWords) return
    run(async () => {
      await record({
        loan_application_id: loan.id,
        workspace_id: loan.workspace_id,
        from_status: loan.status,
        to_status,
        notes: notes.trim() || null,
      })
      setNotes('')
    })
  }
  return (
    <section aria-label="Decision" className="grid gap-3 rounded-lg border bg-card p-4">
      <h3 className="font-semibold">Decision</h3>
      <Field label="Notes for the applicant" optional error={mistake}>
        <Textarea
          value={notes}
          maxLength={5000}
          onChange={({ target }) => setNotes(target.value)}
        />
      </Field>
      <div className="grid grid-cols-2 gap-2">
        {steps.map((status) => (
          <Button
            key={status}
            size="sm"
            variant={status === 'approved' ? 'default' : 'outline'}
            disabled={busy}
            onClick={() => decide(status)}
          >
            {isClosed && status === 'under_review' ? 'Reopen review' : verbs[status]}
          </Button>
        ))}
      </div>
    </section>
  )
}
