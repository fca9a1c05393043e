/*
 * Edits a clause, or makes a new one, in a form dialog. The clause is copied into local state, the
 * fields change that copy, and save turns it back into the columns of the table. The clause as it
 * was goes to clauses.save along with the new values, and is undefined when one is added.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { clauseTypeLabels, riskLevels } from '#lib/contracts/contracts.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readTags, writeTags } from '#lib/tagText.ts'
import { type ContractClause, clauses } from '../records/clauses.ts'

interface ClauseDialogProps {
  workspaceId: string
  clause: ContractClause | undefined
  onClose: () => void
}

export function ClauseDialog({ workspaceId, clause, onClose }: ClauseDialogProps) {
  // The clause is read on the first render only, so another clause in the props would not refill
  // the form; the caller has to remount the dialog with a new key. Jurisdictions stay plain text
  // while they are typed, so that a half-finished entry or a trailing comma isn't rewritten under
  // the cursor.
  const [form, setForm] = useState({
    title: clause?.title ?? '',
    body: clause?.body ?? '',
    type: clause?.clause_type ?? 'custom',
    risk: clause?.risk_level ?? 'none',
    isStandard: clause?.is_standard ?? false,
    isFallback: clause?.is_fallback ?? false,
    jurisdictions: writeTags(clause?.jurisdiction_tags ?? [], ', '),
  })
  // Merges into the state held at that moment, not into the one last rendered, so two changes
  // before the next render both survive.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  // The title loses its outer spaces, just as canSubmit judges it, so a title of spaces can't be
  // submitted. The body is kept exactly as typed, and the tags are read from their text only here.
  const save = () =>
    clauses.save(clause, {
      workspace_id: workspaceId,
      title: form.title.trim(),
      body: form.body,
      clause_type: form.type,
      risk_level: form.risk,
      is_standard: form.isStandard,
      is_fallback: form.isFallback,
      jurisdiction_tags: readTags(form.jurisdictions),
    })
  return (
    <FormDialog
      size="lg"
      title={clause ? 'Edit clause' : 'Add clause'}
      submitLabel="Save"
      canSubmit={form.title.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Title" className="col-span-2">
        <Input value={form.title} maxLength={500} onValueChange={(title) => change({ title })} />
      </Field>
      <Field
        label="Text"
        className="col-span-2"
        help="{{counterparty}} and other names in double braces are filled in by the contract."
      >
        <Textarea
          rows={10}
          value={form.body}
          onChange={({ target }) => change({ body: target.value })}
        />
      </Field>
      <Field label="Type">
        <Select
          value={form.type}
          onValueChange={(type) => change({ type })}
          options={Object.entries(clauseTypeLabels).map(([value, label]) => ({ value, label }))}
        />
      </Field>
      <Field label="Risk">
        <Select
          value={form.risk}
          onValueChange={(risk) => change({ risk })}
          options={optionsOf(riskLevels)}
        />
      </Field>
      <Field label="Jurisdictions" help="With commas between them" className="col-span-2">
        <Input
          value={form.jurisdictions}
          onValueChange={(jurisdictions) => change({ jurisdictions })}
        />
      </Field>
      <Checkbox
        label="Standard"
        description="The wording to begin with"
        checked={form.isStandard}
        onCheckedChange={(isStandard) => change({ isStandard })}
      />
      <Checkbox
        label="Fallback"
        description="What may be given in a negotiation"
        checked={form.isFallback}
        onCheckedChange={(isFallback) => change({ isFallback })}
      />
    </FormDialog>
  )
}
