/*
 * Edits the text, assignee and due date of one action item in a form. The fields are local copies,
 * so nothing reaches the item before submitting; then they are tidied, compared with the item, and
 * passed to `onSave` if something differs.
 */
import { useState } from 'react'
import type { RowChange } from '#core/data/client.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { changesOf } from '#lib/changes.ts'
import type { Day } from '#lib/day.ts'
import type { ActionItem } from '../records/actionItems.ts'

interface ActionItemDialogProps {
  item: ActionItem
  onSave: (updates: RowChange<'gatheron_action_items'>) => unknown
  onClose: () => void
}

/** Puts right who promised what, and by when: it may have been heard wrong. */
export function ActionItemDialog({ item, onSave, onClose }: ActionItemDialogProps) {
  // The item is read into state only when the dialog mounts. If it changes while the dialog is
  // open, the fields keep what they had.
  const [text, setText] = useState(item.text)
  const [assignee, setAssignee] = useState(item.assignee_name ?? '')
  const [due, setDue] = useState<Day | null>(item.due_date as Day | null)
  return (
    <FormDialog
      title="Edit action item"
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Text of nothing but spaces ends here with a message, before anything is saved.
        if (!text.trim()) return { text: 'Say what is to be done.' }
        // Undoes the `?? ''` above: a name left empty goes back to null, so an untouched item
        // without an assignee does not count as changed.
        const assignee_name = assignee.trim() || null
        const changed = changesOf(item, { text: text.trim(), assignee_name, due_date: due })
        if (changed) await onSave(changed)
      }}
    >
      <Field label="What is to be done" name="text" className="col-span-2">
        <Textarea
          dir="auto"
          maxLength={2000}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
      <Field label="Who" optional>
        <Input dir="auto" maxLength={200} value={assignee} onValueChange={setAssignee} />
      </Field>
      <Field label="By when" optional>
        <DatePicker value={due} onValueChange={setDue} />
      </Field>
    </FormDialog>
  )
}
