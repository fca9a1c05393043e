/*
 * Makes, lists, restores and deletes named backups of the icons and their common style. All of it
 * goes through the store of useLogoBackups, whose query also feeds the list. A new backup is made
 * from what the parent passes in, and a restore gives a style back to the parent, which holds the
 * look on screen. Restoring and deleting ask first, creating does not.
 */
import { Archive, RotateCcw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { type LogoBackup, useLogoBackups } from './backups.ts'
import type { Replacement } from './iconOverrides.ts'
import type { IconStyle } from './iconStyles.ts'

interface BackupsDialogProps {
  /**
   * Keyed by app id, and sent as they are with a new backup.
   */
  replacements: Readonly<Record<string, Replacement>>
  globalStyle: IconStyle
  /**
   * Called after a restore has gone through, with the style that restoreBackup returned. Applying
   * it is left to the parent.
   */
  onRestored: (style: IconStyle) => void
  onClose: () => void
}

/** Keeps the icons as they are now, and brings back how they were. */
export function BackupsDialog({
  replacements,
  globalStyle,
  onRestored,
  onClose,
}: BackupsDialogProps) {
  const store = useLogoBackups()
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  const restore = async (backup: LogoBackup) => {
    const isSure = await confirm({
      title: `Restore "${backup.name}"?`,
      description: 'The icons that this workspace has now are replaced.',
      confirmLabel: 'Restore',
    })
    // The store has to finish first: if the restore fails, the await throws, onRestored is not
    // called and the look on screen stays as it was.
    if (isSure) onRestored(await store.restoreBackup(backup.id))
  }
  // The parent is not told of a deletion, as nothing that it holds depends on the list of backups.
  const remove = async (backup: LogoBackup) => {
    const isSure = await confirm({
      title: `Delete "${backup.name}"?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await store.deleteBackup(backup.id)
  }
  return (
    <Dialog open onOpenChange={onClose} title="Icon backups" size="md" isLive>
      <DialogBody className="pb-5">
        <Form
          onSubmit={async () => {
            // Spaces alone count as no name, and returning here means that no backup is made. The
            // key is the same as the `name` of the field below.
            if (!name.trim()) return { name: 'A backup needs a name.' }
            // Both texts are trimmed, so " Spring " is sent as "Spring". A description left out is
            // sent as an empty string, and the list then shows no dot after the icon count.
            await store.createBackup({
              name: name.trim(),
              description: description.trim(),
              iconOverrides: replacements,
              globalStyle,
            })
            // Cleared only once the backup is made; after a failure both entries are still there
            // for another try.
            setName('')
            setDescription('')
          }}
          className="flex-row flex-wrap items-end gap-2"
        >
          <Field label="Name" name="name" className="flex-1 basis-36">
            <Input maxLength={200} value={name} onValueChange={setName} />
          </Field>
          <Field label="Description" optional className="flex-1 basis-44">
            <Input value={description} onValueChange={setDescription} />
          </Field>
          <Button type="submit">
            <Archive aria-hidden /> Back up now
          </Button>
        </Form>
        <QueryView
          query={store.query}
          empty={
            <EmptyHint
              icon={Archive}
              title="No backups yet"
              hint="Make one before you change many icons."
            />
          }
        >
          {(backups) => (
            <ul className="divide-y rounded-lg border">
              {backups.map((backup) => (
                <li key={backup.id} className="flex items-center gap-2 px-3 py-2">
                  <div className="min-w-0 flex-1">
                    <p className="truncate font-medium">{backup.name}</p>
                    <p className="truncate text-muted-foreground text-xs">
                      {writeDate(backup.created_at)} · {plural(backup.icon_count, 'icon')}
                      {backup.description && ` · ${backup.description}`}
                    </p>
                  </div>
                  <Button variant="outline" size="sm" onClick={() => restore(backup)}>
                    <RotateCcw aria-hidden /> Restore
                  </Button>
                  <IconButton
                    icon={Trash2}
                    label={`Delete ${backup.name}`}
                    size="icon-sm"
                    onClick={() => remove(backup)}
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
