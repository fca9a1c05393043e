/*
 * Edits the basic data of a matter on a draft. The fields write into the draft through change, and
 * save hands the whole of it to matters.save together with the matter it came from. Until then
 * nothing is stored, so closing the dialog drops what was typed.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { areaOptions } from '../matters/NewMatterDialog.tsx'
import { ColleagueInput } from '../parts/ColleagueInput.tsx'
import { type Matter, matters } from '../records/matters.ts'

export function MatterDialog({ matter, onClose }: { matter: Matter; onClose: () => void }) {
  // Read from the matter on the first render only; a matter that changes while the dialog is open
  // does not overwrite the typing. Nulls become empty strings because the inputs work on strings.
  const [form, setForm] = useState({
    title: matter.title,
    matter_number: matter.matter_number,
    practice_area: matter.practice_area,
    responsible_id: matter.responsible_id ?? '',
    opened_on: matter.opened_on,
    description: matter.description ?? '',
    client_summary: matter.client_summary ?? '',
  })
  // Merges into the held state, not into the form of this render, so two changes in a row both
  // survive.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  const save = async () => {
    // The key of the returned object matches the name of the title field. A title of spaces alone
    // is refused as well, before anything is stored.
    if (!form.title.trim()) return { title: 'Enter a title.' }
    // The spread comes first so that the lines below it win: an empty responsible_id, or a
    // description of blanks, is stored as null.
    await matters.save(matter, {
      ...form,
      workspace_id: matter.workspace_id,
      responsible_id: form.responsible_id || null,
      description: form.description.trim() || null,
      client_summary: form.client_summary.trim() || null,
    })
  }
  // A cleared date is ignored by the picker's handler, so opened_on keeps its last day.
  return (
    <FormDialog title="Edit matter" submitLabel="Save" onSubmit={save} onClose={onClose}>
      <Field label="Title" name="title" className="col-span-2">
        <Input value={form.title} onValueChange={(title) => change({ title })} />
      </Field>
      <Field label="Number">
        <Input
          value={form.matter_number}
          onValueChange={(matter_number) => change({ matter_number })}
        />
      </Field>
      <Field label="Practice area">
        <Select
          value={form.practice_area}
          options={areaOptions}
          onValueChange={(practice_area) => change({ practice_area })}
        />
      </Field>
      <Field label="Responsible">
        <ColleagueInput
          value={form.responsible_id}
          onValueChange={(responsible_id) => change({ responsible_id })}
        />
      </Field>
      <Field label="Opened on">
        <DatePicker
          value={form.opened_on}
          onValueChange={(day) => day && change({ opened_on: day })}
        />
      </Field>
      <Field label="What happened" optional help="Stays inside." className="col-span-2">
        <Textarea
          value={form.description}
          onChange={({ target }) => change({ description: target.value })}
        />
      </Field>
      <Field
        label="What the client reads"
        optional
        help="Stands on the client’s page."
        className="col-span-2"
      >
        <Textarea
          value={form.client_summary}
          onChange={({ target }) => change({ client_summary: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
