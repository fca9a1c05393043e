/*
 * Offers the next step after a hire in one of two forms. With hires set, HireOutsider opens with
 * the candidate's name and email. Otherwise a short form sends a request to HR through the
 * database, passing just the candidate's id.
 */
import { HireOutsider } from '#apps/crewden/public.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useExamora } from '../parts/useExamora.ts'
import type { AssessmentCandidate } from '../records/candidates.ts'

interface HiredDialogProps {
  candidate: AssessmentCandidate
  onClose: () => void
}

/** Somebody was hired: whoever may, takes them in at once, and the others ask HR. */
export function HiredDialog({ candidate, onClose }: HiredDialogProps) {
  const { workspaceId, hires } = useExamora()
  const { id, name, email } = candidate
  if (hires)
    return <HireOutsider workspaceId={workspaceId} name={name} email={email} onClose={onClose} />
  return (
    <FormDialog
      title={`${name} was hired`}
      description="Whoever looks after new colleagues at Crewden can take them in: with a contract, pay and a first day."
      submitLabel="Ask HR"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The call is wrapped in a function, so it starts when write runs it and not while the
        // arguments are being built.
        await write({
          run: () => callDatabase('examora_ask_to_hire', { p_candidate_id: id }),
          changes: [],
          success: 'HR has been asked',
        })
      }}
    >
      <p>{email}</p>
    </FormDialog>
  )
}
