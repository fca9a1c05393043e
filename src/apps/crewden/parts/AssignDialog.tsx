/*
 * Lets a user pick who holds a record and writes that choice into the column named by
 * `module.assigns`. The choice stays in local state until the form is submitted, so closing the
 * dialog changes nothing.
 */
import { useState } from 'react'
import type { FieldChoice } from '#core/registers/register.ts'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { capitalize } from '#lib/text.ts'
import { peopleOptions } from '../people/peopleOptions.ts'
import { type ModuleEntry, recordsSaying } from '../records/asRegister.ts'
import type { Module } from '../records/module.ts'

interface AssignDialogProps {
  module: Module
  row: ModuleEntry
  people: readonly FieldChoice[]
  onClose: () => void
}

/** Gives something to somebody, or takes it back. Its status follows in the database. */
export function AssignDialog({ module, row, people, onClose }: AssignDialogProps) {
  const column = module.assigns ?? ''
  // The row gives only the first value. ModulePage mounts the dialog anew when a row is picked, so
  // it starts from that row's holder. No holder becomes an empty string, which matches the option
  // "Nobody".
  const [holder, setHolder] = useState(String(row[column] ?? ''))
  return (
    <FormDialog
      title={`Assign ${module.noun}`}
      submitLabel="Save"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        const said = `${capitalize(module.noun)} ${holder ? 'assigned' : 'unassigned'}`
        // "Nobody" must be written as null, not as an empty string. The column name is known only
        // at run time, so the cast leaves it unchecked by the compiler.
        await recordsSaying(module, said).update({ id: row.id, [column]: holder || null } as never)
      }}
    >
      <Field label="Who has it">
        <Combobox
          options={[{ value: '', text: 'Nobody' }, ...peopleOptions(people)]}
          most={100}
          value={holder}
          onValueChange={setHolder}
        />
      </Field>
    </FormDialog>
  )
}
