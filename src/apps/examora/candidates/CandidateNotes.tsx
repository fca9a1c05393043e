/*
 * Lists the notes on one candidate beneath a box for writing a new one. useCandidateNotes supplies
 * both the rows and the writes. Three pieces of state steer the view: the draft, the note being
 * answered and the note being edited. Pressing Answer on a row quotes that note above the box, and
 * its id then goes along as the parent of the next note. Editing happens in NoteDialog, which
 * keeps a text of its own, so an unfinished draft in the box stays as it was.
 */
import { MessageSquare, Pencil, Pin, PinOff, Reply, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useExamora } from '../parts/useExamora.ts'
import { type CandidateNote, useCandidateNotes } from '../records/candidates.ts'

/** What the team notes about a candidate, who never reads it. */
export function CandidateNotes({ candidateId }: { candidateId: string }) {
  // userId and isAdmin decide which buttons a row gets. Its author may edit, pin and delete it, an
  // admin who did not write it gets Answer and Delete, and anybody else gets Answer alone.
  const { workspaceId, userId, isAdmin } = useExamora()
  // The list is drawn from query, while the quote above an answer is looked up in notes by
  // parent_note_id. A parent that is not among them leaves the quote empty instead of throwing.
  const { notes, query, addNote, updateNote, deleteNote } = useCandidateNotes(candidateId)
  const personOf = usePeople(notes.map(({ author_id }) => author_id))
  const [text, setText] = useState('')
  // Uses the same trimmed test as the Add button, so a draft of blanks neither raises the flag nor
  // can be sent. The flag covers this box, not the text in NoteDialog.
  useDirtyFlag('candidate note', text.trim() !== '', 'Your note is not added yet.')
  // The note whose dialog is open. Undefined unmounts the dialog.
  const [edited, setEdited] = useState<CandidateNote>()
  // Holds the whole note rather than its id, because its content is quoted above the box.
  // Undefined means that the next note answers none.
  const [answered, setAnswered] = useState<CandidateNote>()
  // The box is emptied after the write has been awaited. If addNote throws, the two resets are
  // skipped, and both the draft and the answered note remain for another try.
  const send = async () => {
    // Blanks around the text are cut here, so "  good  " is stored as "good". A note that answers
    // none gets null as its parent, not undefined.
    await addNote({
      workspace_id: workspaceId,
      candidate_id: candidateId,
      content: text.trim(),
      parent_note_id: answered?.id ?? null,
    })
    setText('')
    setAnswered(undefined)
  }
  return (
    <>
      <Card className="flex flex-col gap-2">
        {answered && (
          <p className="flex items-center gap-2 text-muted-foreground text-xs">
            <Reply aria-hidden className="size-3.5" />
            <span className="truncate">{answered.content}</span>
            <IconButton
              size="icon-sm"
              icon={X}
              label="Not an answer"
              onClick={() => setAnswered(undefined)}
            />
          </p>
        )}
        <Textarea
          rows={2}
          aria-label="New note"
          placeholder="Add a note"
          maxLength={20_000}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button size="sm" className="self-end" disabled={!text.trim()} onClick={send}>
          Add note
        </Button>
      </Card>
      <QueryView
        query={query}
        empty={
          <EmptyHint
            icon={MessageSquare}
            title="No notes yet"
            hint="The managers of the team read them, and the candidate never does."
          />
        }
      >
        {(rows) => (
          <ul className="flex flex-col gap-2">
            {rows.map((note) => (
              <li key={note.id}>
                <Card className="flex flex-col gap-1.5">
                  <header className="flex items-center gap-1 text-xs">
                    <span className="font-medium">{personOf(note.author_id).name}</span>
                    <span className="mr-auto text-muted-foreground">
                      {timeAgo(note.created_at, new Date())}
                    </span>
                    <IconButton
                      size="icon-sm"
                      icon={Reply}
                      label="Answer"
                      onClick={() => setAnswered(note)}
                    />
                    {note.author_id === userId && (
                      <>
                        <IconButton
                          size="icon-sm"
                          icon={Pencil}
                          label="Edit note"
                          onClick={() => setEdited(note)}
                        />
                        <IconButton
                          size="icon-sm"
                          icon={note.is_pinned ? PinOff : Pin}
                          label={note.is_pinned ? 'Unpin' : 'Pin'}
                          onClick={() => updateNote({ id: note.id, is_pinned: !note.is_pinned })}
                        />
                      </>
                    )}
                    {(note.author_id === userId || isAdmin) && (
                      <IconButton
                        size="icon-sm"
                        icon={Trash2}
                        label="Delete note"
                        onClick={async () => {
                          // Deleting waits for the answer to this question, and a refusal ends the
                          // handler with the note untouched.
                          const isSure = await confirm({
                            title: 'Delete this note?',
                            description: 'It is gone for the whole team.',
                            confirmLabel: 'Delete',
                            destructive: true,
                          })
                          if (isSure) await deleteNote(note.id)
                        }}
                      />
                    )}
                  </header>
                  {note.parent_note_id && (
                    <p className="truncate border-l-2 pl-2 text-muted-foreground text-xs">
                      {notes.find(({ id }) => id === note.parent_note_id)?.content}
                    </p>
                  )}
                  <p className="wrap-anywhere whitespace-pre-wrap">{note.content}</p>
                </Card>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {edited && <NoteDialog note={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}

/**
 * Mounted while a note is chosen and unmounted through onClose, so each opening starts from the
 * stored content and an abandoned change is dropped with the dialog.
 */
function NoteDialog({ note, onClose }: { note: CandidateNote; onClose: () => void }) {
  // Fetches updateNote itself, through the candidate_id on the note, instead of taking it as a
  // prop. Saving sends the id and the content, so the pin is not part of the change.
  const { updateNote } = useCandidateNotes(note.candidate_id)
  // The content is read once, on mounting. If the note prop changes while the dialog is open, what
  // has been typed is not overwritten.
  const [text, setText] = useState(note.content)
  return (
    <FormDialog
      title="Edit note"
      submitLabel="Save"
      size="sm"
      className="grid-cols-1"
      onClose={onClose}
      onSubmit={async () => void (await updateNote({ id: note.id, content: text.trim() }))}
    >
      <Field label="Note">
        <Textarea
          required
          rows={5}
          maxLength={20_000}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
