/*
 * Lists the action items of one meeting note with a checkbox each, and lets those who may edit add
 * and remove them. The items are drawn from the note passed in and not copied into state here, so
 * changes go through the held helper, which is bound to the note's id and its actionItems key.
 * Only the text being typed is local state.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { heldItems } from '../../parts/heldItems.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { ActionItem } from './generateSampleMeetingNotes.ts'
import { type HeldNote, meetingNotes } from './meetingNotes.ts'

/** What is to do after a meeting: ticked off where it stands. */
export function ActionItems({ note }: { note: Pick<HeldNote, 'id' | 'actionItems'> }) {
  const { canEdit } = useFundraiseState()
  const [typed, setTyped] = useState('')
  // A note may come without the list, and then no items are drawn. The helper below gets the raw
  // value, not this fallback.
  const items = note.actionItems ?? []
  const held = heldItems<ActionItem>(
    meetingNotes.records as never,
    note.id,
    'actionItems',
    note.actionItems,
  )
  return (
    <section className="flex flex-col gap-1">
      <p className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">To do</p>
      <ul>
        {items.map((item) => (
          <li key={item.id} className="group flex min-h-7 items-center gap-2">
            <Checkbox
              label={item.text}
              checked={item.done}
              disabled={!canEdit}
              onCheckedChange={(done) => held.change(item.id, 'done', done)}
            />
            {canEdit && (
              <IconButton
                icon={X}
                label={`Remove “${item.text}”`}
                size="icon-sm"
                className="not-group-hover:out-of-sight"
                onClick={() => held.remove(item.id)}
              />
            )}
          </li>
        ))}
      </ul>
      {canEdit && (
        <form
          className="flex max-w-md items-center gap-2"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew, losing
            // the state of the screen.
            event.preventDefault()
            // Text of spaces alone adds nothing and stays in the field.
            if (!typed.trim()) return
            held.add({ text: typed.trim(), done: false })
            // Empties the field for the next item, since the input shows just what this state
            // holds.
            setTyped('')
          }}
        >
          <Input
            aria-label="Something to do"
            placeholder="Something to do"
            value={typed}
            onValueChange={setTyped}
          />
          <IconButton type="submit" icon={Plus} label="Add" />
        </form>
      )}
    </section>
  )
}
