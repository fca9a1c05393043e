/*
 * Collects an applicant's name, contact details and origin for one position and saves them.
 * Without an applicant the form starts empty and adds one; with an applicant it starts from that
 * row. The typed text lives in one state object until submit, when it is joined with the
 * position's ids and handed to the applicants records.
 */
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { wordsOf } from '../records/module.ts'
import { applicants } from './applicants.ts'

const sources = 'direct referral job_board agency social career_page event'
  .split(' ')
  .map((value) => ({ value, label: wordsOf(value) }))

interface ApplicantDialogProps {
  job: Row<'crewden_job_postings'>
  applicant?: Row<'crewden_applicants'>
  onClose: () => void
}

export function ApplicantDialog({ job, applicant, onClose }: ApplicantDialogProps) {
  const [typed, setTyped] = useState({
    first_name: applicant?.first_name ?? '',
    last_name: applicant?.last_name ?? '',
    email: applicant?.email ?? '',
    phone: applicant?.phone ?? '',
  })
  const [source, setSource] = useState(applicant?.source ?? 'direct')
  // Gives an input its value and setter for one key. Building on the previous state keeps the
  // other three texts when one changes.
  const text = (key: keyof typeof typed) => ({
    value: typed[key],
    onValueChange: (value: string) => setTyped((before) => ({ ...before, [key]: value })),
  })
  return (
    <FormDialog
      title={applicant ? 'Edit applicant' : `Add applicant for ${job.title}`}
      submitLabel={applicant ? 'Save' : 'Add applicant'}
      onClose={onClose}
      onSubmit={async () => {
        // An empty e-mail or phone is stored as null rather than '', while both names go through
        // as typed, since their inputs are required.
        const { email, phone, ...name } = typed
        const row = { ...name, email: email || null, phone: phone || null, source }
        await applicants.save(applicant, {
          ...row,
          workspace_id: job.workspace_id,
          job_posting_id: job.id,
        })
      }}
    >
      <Field label="First name">
        <Input required {...text('first_name')} />
      </Field>
      <Field label="Last name">
        <Input required {...text('last_name')} />
      </Field>
      <Field label="E-mail" optional>
        <Input type="email" {...text('email')} />
      </Field>
      <Field label="Phone" optional>
        <Input {...text('phone')} />
      </Field>
      <Field label="Came by">
        <Select value={source} options={sources} onValueChange={setSource} />
      </Field>
    </FormDialog>
  )
}
