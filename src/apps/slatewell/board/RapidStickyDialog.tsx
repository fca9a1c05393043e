/*
 * Turns typed lines into sticky notes on the board. Ideas holds the text and works out the notes
 * from it at each render; the preview, the count and the creation use that one list. The button
 * and the key both end in the same create step, which puts the notes on the board and then closes
 * the dialog.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Kbd } from '#core/ui/Kbd.tsx'
import { useBoard } from './boardContext.ts'
import { createStickies, notesOf } from './rapidNotes.ts'

interface RapidStickyDialogProps {
  open: boolean
  onClose: () => void
}

/** A line for each idea, and a note for each line. */
export const RapidStickyDialog = ({ open, onClose }: RapidStickyDialogProps) => (
  <Dialog
    open={open}
    size="sm"
    onOpenChange={onClose}
    title="Rapid Sticky Notes"
    description="Type one idea per line. Each line becomes a sticky note placed in a grid."
  >
    <Ideas onClose={onClose} />
  </Dialog>
)

function Ideas({ onClose }: Pick<RapidStickyDialogProps, 'onClose'>) {
  const board = useBoard()
  const [text, setText] = useState('')
  // Derived from the text, never kept beside it, so the colours in the preview belong to the very
  // notes that createStickies is given.
  const notes = notesOf(text)
  // Zero takes the plural, too: 0 notes, 1 note, 2 notes.
  const plural = notes.length === 1 ? '' : 's'
  const create = () => {
    // The button is disabled without notes, but the key calls this directly, so an empty list has
    // to be stopped here.
    if (!notes.length) return
    createStickies(board, notes)
    onClose()
  }
  return (
    <>
      <DialogBody>
        <Textarea
          autoFocus
          aria-label="Ideas"
          rows={7}
          value={text}
          onChange={({ target }) => setText(target.value)}
          placeholder={'First idea\nSecond idea\nThird idea\n...'}
          className="resize-none"
          onKeyDown={(event) => {
            // Enter alone stays a line break, which is what parts the ideas; only with Ctrl or Cmd
            // does it create.
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
            event.preventDefault()
            create()
          }}
        />
        {notes.length > 0 && (
          <ul className="flex max-h-24 flex-wrap gap-1.5 overflow-y-auto">
            {notes.map((note, i) => (
              <li
                // biome-ignore lint/suspicious/noArrayIndexKey: two ideas may be the same
                key={i}
                className="max-w-30 truncate rounded px-2 py-0.5 text-slate-800 text-xs"
                style={{ background: note.color }}
              >
                {note.text}
              </li>
            ))}
          </ul>
        )}
        <p className="text-muted-foreground text-xs">
          {notes.length} note{plural} · Press <Kbd keys="⌘↵" /> to create
        </p>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button disabled={!notes.length} onClick={create}>
          Create {notes.length} Note{plural}
        </Button>
      </DialogFooter>
    </>
  )
}
