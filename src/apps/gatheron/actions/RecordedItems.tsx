/*
 * Shows the action items of a single recording, with a form above them for adding one by hand. The
 * form appears only to those who can edit, and the same condition gives the rows their callbacks.
 * The three fields are held here until submitting, when they are tidied and added under the
 * recording's id.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { Day } from '#lib/day.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { recordedItems, updateActionItem } from '../records/actionItems.ts'
import { ActionItemRow } from './ActionItemRow.tsx'
import { useMakeTask } from './useMakeTask.ts'

/** What came of one meeting. */
export function RecordedItems({ recordingId }: { recordingId: string }) {
  const { canEdit } = useGatheron()
  // One hook call serves the whole list, and each row passes its own item to the function.
  const makeTask = useMakeTask()
  const { rows } = recordedItems.useList(recordingId)
  const [text, setText] = useState('')
  const [assignee, setAssignee] = useState('')
  const [due, setDue] = useState<Day | null>(null)
  return (
    <div className="flex flex-col gap-3">
      {canEdit && (
        <Form
          aria-label="New action item"
          className="flex-row flex-wrap gap-2"
          onSubmit={async () => {
            // The same test disables the Add button, so blank text is stopped both there and in
            // the handler.
            if (!text.trim()) return
            // Text and name are trimmed, and a name of nothing but spaces is stored as null: ` Ann
            // ` becomes `Ann`, and two spaces become null. The rows rely on this, as they show the
            // name badge only for a name that is not empty.
            await recordedItems.add({
              recording_id: recordingId,
              text: text.trim(),
              assignee_name: assignee.trim() || null,
              due_date: due,
            })
            // Cleared only after the awaited add has gone through. If it fails, these lines are
            // not reached and what was typed stays in the fields for another try.
            setText('')
            setAssignee('')
            setDue(null)
          }}
        >
          <Input
            aria-label="What is to be done"
            dir="auto"
            className="min-w-48 flex-1"
            maxLength={2000}
            placeholder="What is to be done"
            value={text}
            onValueChange={setText}
          />
          <Input
            aria-label="Who"
            className="w-36"
            maxLength={200}
            placeholder="Who"
            value={assignee}
            onValueChange={setAssignee}
          />
          <DatePicker className="w-40" placeholder="By when" value={due} onValueChange={setDue} />
          <Button type="submit" variant="outline" disabled={!text.trim()}>
            Add
          </Button>
        </Form>
      )}
      {rows.length === 0 ? (
        <p className="text-muted-foreground">Nobody has promised anything yet.</p>
      ) : (
        <ul className="divide-y rounded-lg border bg-card">
          {rows.map((item) => (
            <ActionItemRow
              key={item.id}
              item={item}
              onMakeTask={makeTask}
              {...(canEdit && {
                // Binds the item's id, so the row and its dialog need to pass only the changed
                // fields.
                onUpdate: (updates) => updateActionItem(item.id, updates),
                onDelete: () => recordedItems.remove(item.id),
              })}
            />
          ))}
        </ul>
      )}
    </div>
  )
}
