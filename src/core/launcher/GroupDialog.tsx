import { useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { confirmDelete } from './confirmDelete.ts'
import { COLLECTION_COLORS, FOLDER_COLORS, FOLDER_ICONS, toggled } from './folders.ts'
import { ColorChoice, IconChoice } from './SwatchChoice.tsx'

/** A folder or collection that is being made or changed; a new one has no id yet. */
export interface GroupDraft {
  kind: 'folder' | 'collection'
  id?: string
  name: string
  description?: string
  icon: string
  color: string
  appIds: string[]
}

export const newGroup = (kind: GroupDraft['kind'], appIds: string[] = []): GroupDraft => ({
  kind,
  name: '',
  description: '',
  icon: 'folder',
  color: COLLECTION_COLORS[0]!,
  appIds,
})

interface GroupDialogProps {
  group: GroupDraft
  onClose: () => void
}

export function GroupDialog({ group, onClose }: GroupDialogProps) {
  const launcher = useAppLauncher()
  const [draft, setDraft] = useState(group)
  const set = (change: Partial<GroupDraft>) => setDraft((now) => ({ ...now, ...change }))
  const { kind, id, appIds } = draft
  const isFolder = kind === 'folder'

  const save = () => {
    const name = draft.name.trim()
    if (!name) return { name: 'Give it a name.' }
    const { icon, color, description = '' } = draft
    if (isFolder) {
      const folder = { name, icon, color, appIds }
      if (id) launcher.updateFolder(id, folder)
      else launcher.createFolder(folder)
    } else {
      const collection = { name, description: description.trim(), icon, color, appIds }
      if (id) launcher.updateCollection(id, collection)
      else launcher.createCollection(collection)
    }
    return {}
  }

  const remove = async (id: string) => {
    if (!(await confirmDelete(kind, group.name))) return
    if (isFolder) launcher.deleteFolder(id)
    else launcher.deleteCollection(id)
    onClose()
  }

  return (
    <FormDialog
      title={id ? `Edit ${kind}` : `New ${kind}`}
      submitLabel={id ? 'Save' : 'Create'}
      size="sm"
      className="flex flex-col items-stretch"
      onSubmit={save}
      onClose={onClose}
      aside={
        id && (
          <Button variant="ghost" className="text-destructive" onClick={() => remove(id)}>
            Delete
          </Button>
        )
      }
    >
      <Field label="Name" name="name">
        <Input
          value={draft.name}
          maxLength={40}
          onValueChange={(name) => set({ name })}
          autoComplete="off"
        />
      </Field>
      {!isFolder && (
        <Field label="Description" optional>
          <Input
            value={draft.description}
            maxLength={80}
            onValueChange={(description) => set({ description })}
          />
        </Field>
      )}
      <div className="flex flex-col gap-1.5">
        <p className="font-medium">Icon and color</p>
        <IconChoice options={FOLDER_ICONS} value={draft.icon} onChange={(icon) => set({ icon })} />
        <div className="h-1" />
        <ColorChoice
          options={isFolder ? FOLDER_COLORS : COLLECTION_COLORS}
          value={draft.color}
          onChange={(color) => set({ color })}
        />
      </div>
      <fieldset className="flex min-h-0 flex-col gap-1.5">
        <legend className="mb-1.5 font-medium">Apps</legend>
        <div className="grid max-h-48 grid-cols-2 gap-x-4 gap-y-2 overflow-y-auto rounded-md border p-3">
          {launcher.catalogue.all.map((app) => (
            <Checkbox
              key={app.id}
              checked={appIds.includes(app.id)}
              onCheckedChange={() => set({ appIds: toggled(appIds, app.id) })}
              label={
                <span className="flex items-center gap-1.5">
                  <AppIcon appId={app.id} className="size-4" />
                  {app.name}
                </span>
              }
            />
          ))}
        </div>
      </fieldset>
    </FormDialog>
  )
}
