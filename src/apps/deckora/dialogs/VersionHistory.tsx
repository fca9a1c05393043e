/*
 * Lists the stored versions of the deck, and lets those who can edit save, rename, delete and
 * restore them. The list and its actions come from useDeckVersions. Local state holds the label of
 * a version to be saved and the draft of a name being changed. Restoring asks for confirmation
 * first, while renaming happens in the row itself, which swaps its text for an input.
 */
import { History, Pencil, RotateCcw, Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { useDeckVersions } from '../records/versions.ts'

/** Keeps the deck as it is, and brings it back to how it was. */
export default function VersionHistory({ onClose }: { onClose: () => void }) {
  const { deck, canEdit } = useDeck().lists()
  const { query, versions, saveVersion, updateLabel, deleteVersion, restoreVersion } =
    useDeckVersions(deck.id)
  // The authors of all versions are asked for in one call, because a hook can't be called per row
  // inside the list; personOf then looks up each row's author.
  const personOf = usePeople(versions.map(({ created_by }) => created_by))
  const { moment } = useNotation()
  const [label, setLabel] = useState('')
  // Undefined while no name is being changed. As the id and the draft sit in one value, at most
  // one row is an input, and pressing the pencil of another row replaces the draft.
  const [renamed, setRenamed] = useState<{ id: string; text: string }>()
  // The name serves both the question and restoreVersion, so the caller passes the one shown in
  // the row.
  const restore = async (id: string, name: string) => {
    const isSure = await confirm({
      title: `Go back to “${name}”?`,
      description: 'For everybody who works on it. What stands there now is kept as a version.',
      confirmLabel: 'Restore',
    })
    // Nothing has changed up to here, so declining leaves the deck as it is.
    if (isSure) await restoreVersion(id, name)
  }
  // Called when the input loses focus and on Enter. Both use the draft in state, which
  // onValueChange keeps up to date.
  const rename = async () => {
    // The assertion relies on this being called from the input alone, which exists just while
    // renamed is set. The values are taken out before the state is cleared.
    const { id, text } = renamed!
    // Cleared before the wait, so the input closes at once and doesn't stay open while the new
    // name is being stored.
    setRenamed(undefined)
    // A draft of blanks, such as “   ”, trims to nothing and leaves the old name in place. Any
    // other is stored without the blanks around it.
    if (text.trim()) await updateLabel(id, text.trim())
  }
  // Without canEdit the form and the three buttons of each row are absent. As the pencil is the
  // one way into renaming, such a user never gets the input either.
  return (
    <Dialog open isLive onOpenChange={onClose} title="Versions">
      <DialogBody className="pb-5">
        {canEdit && (
          <Form
            aria-label="New version"
            onSubmit={async () => {
              // A label isn't required: neither the field nor the button checks for one, so
              // saveVersion can receive an empty string.
              await saveVersion(label.trim())
              // Reached after the version is saved; if that rejects, the typed label is still
              // there.
              setLabel('')
            }}
          >
            <div className="flex items-end gap-2">
              <Field label="Keep the presentation as it is now" className="flex-1">
                <Input
                  value={label}
                  onValueChange={setLabel}
                  placeholder="Before the review"
                  maxLength={300}
                />
              </Field>
              <Button type="submit">
                <Save aria-hidden /> Save version
              </Button>
            </div>
          </Form>
        )}
        <QueryView
          query={query}
          failure="The versions could not be loaded."
          empty={<EmptyState icon={History} title="No versions yet" />}
        >
          {(found) => (
            <ul className="max-h-96 divide-y overflow-y-auto">
              {found.map(({ id, label: name, version_number, created_at, created_by }) => (
                <li key={id} className="flex items-center gap-1 py-2">
                  {renamed?.id === id ? (
                    <Input
                      autoFocus
                      aria-label="Name"
                      value={renamed.text}
                      maxLength={300}
                      onValueChange={(text) => setRenamed({ id, text })}
                      onBlur={rename}
                      onKeyDown={({ key }) => key === 'Enter' && void rename()}
                    />
                  ) : (
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium" title={name}>
                        {name}
                      </span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {version_number} · {moment(created_at)} · {personOf(created_by).name}
                      </span>
                    </span>
                  )}
                  {canEdit && (
                    <>
                      <IconButton
                        icon={RotateCcw}
                        label="Restore"
                        size="icon-sm"
                        onClick={() => restore(id, name)}
                      />
                      <IconButton
                        icon={Pencil}
                        label="Rename"
                        size="icon-sm"
                        onClick={() => setRenamed({ id, text: name })}
                      />
                      <IconButton
                        icon={Trash2}
                        label="Delete"
                        size="icon-sm"
                        onClick={() => deleteVersion(id)}
                      />
                    </>
                  )}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
