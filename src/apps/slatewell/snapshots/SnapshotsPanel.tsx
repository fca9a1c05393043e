/*
 * Lists the snapshots of the open board, with a form to save a new one and buttons to restore or
 * delete each. The board comes from its context, and useBoardSnapshots supplies the query and the
 * three actions for its id. Saving hands over the elements and connectors themselves, while
 * restoring and deleting pass only the id of a snapshot, and only after a confirmation.
 */
import { Camera, RotateCcw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBoard } from '../board/boardContext.ts'
import { BoardPanel } from '../panels/BoardPanel.tsx'
import { useBoardSnapshots } from './snapshots.ts'

/** Keeps the board as it is, and brings it back to how it was. */
export function SnapshotsPanel({ onClose }: { onClose: () => void }) {
  const board = useBoard()
  const { id } = board.lists().board
  const { query, snapshots, createSnapshot, deleteSnapshot, restoreSnapshot } =
    useBoardSnapshots(id)
  // Takes the author of each snapshot in the list and gives back a lookup, which the rows below
  // use for the name beside the time.
  const personOf = usePeople(snapshots.map(({ created_by }) => created_by))
  const { moment } = useNotation()
  const [name, setName] = useState('')
  const save = async () => {
    // The lists are read again at the moment of saving, not taken from the last render, so the
    // snapshot holds what is on the board when the button is pressed.
    const { elements, connectors } = board.lists()
    // A name that is empty or only spaces is replaced by the present time, written in the user's
    // notation, so no snapshot is saved without a name.
    await createSnapshot({
      name: name.trim() || moment(new Date().toISOString()),
      elements,
      connectors,
    })
    // Comes after the wait on purpose: if saving fails, the typed name stays in the field for
    // another try.
    setName('')
  }
  // The title serves only the question, and the id decides what is restored. Names need not be
  // unique, so the title could not stand in for it.
  const restore = async (snapshotId: string, title: string) => {
    const isSure = await confirm({
      title: `Go back to “${title}”?`,
      description: 'For everybody on this board. What stands there now is kept as a snapshot.',
      confirmLabel: 'Restore',
    })
    // Anything but a yes ends here with the board untouched.
    if (isSure) await restoreSnapshot(snapshotId)
  }
  // Works like restore, but is marked as destructive, since a deleted snapshot leaves nothing to
  // go back to, while a restore keeps what it replaces.
  const remove = async (snapshotId: string, title: string) => {
    const isSure = await confirm({
      title: `Delete the snapshot “${title}”?`,
      description: 'Nobody can go back to it any more.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await deleteSnapshot(snapshotId)
  }
  // In the list below, id and name are renamed to snapshotId and title, because id already means
  // the board here and name the text being typed. Without that, the buttons could easily act on
  // the wrong id.
  return (
    <BoardPanel title="Snapshots" onClose={onClose}>
      <Form onSubmit={save} aria-label="New snapshot" className="mb-4 flex flex-col gap-2">
        <Field label="Name">
          <Input
            value={name}
            onValueChange={setName}
            placeholder="Before the workshop"
            maxLength={300}
          />
        </Field>
        <Button type="submit" size="sm" className="self-start">
          <Camera aria-hidden /> Save a snapshot
        </Button>
      </Form>
      <QueryView
        query={query}
        failure="The snapshots could not be loaded."
        empty={<EmptyState icon={Camera} title="No snapshots yet" />}
      >
        {(found) => (
          <ul className="divide-y">
            {found.map(({ id: snapshotId, name: title, created_by, created_at }) => (
              <li key={snapshotId} className="flex items-center gap-1 py-2">
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-medium" title={title}>
                    {title}
                  </span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {moment(created_at)} · {personOf(created_by).name}
                  </span>
                </span>
                <IconButton
                  icon={RotateCcw}
                  label="Restore"
                  size="icon-sm"
                  onClick={() => restore(snapshotId, title)}
                />
                <IconButton
                  icon={Trash2}
                  label="Delete"
                  size="icon-sm"
                  onClick={() => remove(snapshotId, title)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </BoardPanel>
  )
}
