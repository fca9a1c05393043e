/*
 * Collects an optional reviewer, a priority and notes in a form and hands them to the database
 * function heraldo_ask_for_review, together with a checklist built from approvalChecklist. The
 * three answers live in local state, so closing the dialog drops them. Submitting runs ask, which
 * goes through write and names heraldo_approvals as what changed.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import type { Campaign } from '../records/campaigns.ts'
import { approvalChecklist, approvalPriorities } from './approvalLooks.ts'

/** Asks a colleague to look at a campaign. From then on only what was approved goes out. */
export function AskForReviewDialog({
  campaign,
  onClose,
}: {
  campaign: Campaign
  onClose: () => void
}) {
  const { user } = useAuth()
  // Colleagues without an email are left out because the email is the value of the option. The
  // user is left out too, so nobody can pick themselves here.
  const colleagues = useColleagues().filter(({ email }) => email && email !== user?.email)
  // Null means that any editor may review; ask then passes undefined as the reviewer's email.
  const [reviewer, setReviewer] = useState<string | null>(null)
  const [priority, setPriority] = useState('normal')
  const [notes, setNotes] = useState('')
  // Each checklist label is sent as an unticked entry, so a label "Links" becomes { label:
  // 'Links', checked: false }.
  const ask = () =>
    write({
      run: () =>
        callDatabase('heraldo_ask_for_review', {
          p_campaign_id: campaign.id,
          p_reviewer_email: reviewer ?? undefined,
          p_priority: priority,
          p_notes: notes,
          p_checklist: approvalChecklist.map((label) => ({ label, checked: false })),
        }),
      changes: ['heraldo_approvals'],
      success: 'Campaign submitted for approval',
    })
  return (
    <FormDialog
      title="Request Approval"
      description="From then on, only what was approved can be sent."
      submitLabel="Send Request"
      size="sm"
      onSubmit={async () => void (await ask())}
      onClose={onClose}
    >
      <Field label="Reviewer" optional help="Without one, any other editor can review it.">
        <Combobox
          value={reviewer}
          onValueChange={setReviewer}
          placeholder="Any editor"
          options={colleagues.map(({ email, name }) => ({
            value: email ?? '',
            text: name,
            detail: email,
          }))}
        />
      </Field>
      <Field label="Priority">
        <Select
          value={priority}
          onValueChange={setPriority}
          options={optionsOf(approvalPriorities)}
        />
      </Field>
      <Field label="Notes" optional>
        <Textarea value={notes} onChange={({ target }) => setNotes(target.value)} />
      </Field>
    </FormDialog>
  )
}
