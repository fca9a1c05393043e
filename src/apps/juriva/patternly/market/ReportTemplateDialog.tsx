/*
 * Collects a category, a short reason and optional details in a dialog, and sends them as one
 * report about the given template. The fields are held in local state and are checked and trimmed
 * only on submit.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { reportTemplate } from '../records/market.ts'
import { reportCategories } from './reportCategories.ts'

interface ReportTemplateDialogProps {
  templateId: string
  onClose: () => void
}

export function ReportTemplateDialog({ templateId, onClose }: ReportTemplateDialogProps) {
  // Has to be one of the values in reportCategories, so that the select starts on an existing
  // option.
  const [category, setCategory] = useState('spam')
  const [reason, setReason] = useState('')
  const [details, setDetails] = useState('')
  return (
    <FormDialog
      title="Report this template"
      submitLabel="Submit report"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // A reason of nothing but spaces counts as missing. The returned key matches the name of
        // the reason field, which ties the message to that field, and the early return keeps the
        // report from being sent.
        if (!reason.trim()) return { reason: 'Please describe the reason' }
        // Details that are empty after trimming are sent as null, so no blank text is stored as if
        // it said something.
        await reportTemplate({
          template_id: templateId,
          category,
          reason: reason.trim(),
          details: details.trim() || null,
        })
      }}
    >
      <Field label="Category">
        <Select options={reportCategories} value={category} onValueChange={setCategory} />
      </Field>
      <Field label="Reason (short)" name="reason">
        <Textarea
          dir="auto"
          rows={2}
          maxLength={1000}
          value={reason}
          placeholder="Briefly describe the issue…"
          onChange={({ target }) => setReason(target.value)}
        />
      </Field>
      <Field label="Details (optional)">
        <Textarea
          dir="auto"
          rows={4}
          maxLength={5000}
          value={details}
          placeholder="Links, examples, or anything that helps the reviewer…"
          onChange={({ target }) => setDetails(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
