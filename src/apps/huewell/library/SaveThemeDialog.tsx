import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useSkin, useThemePresets } from '#core/theme/SkinProvider.tsx'
import { themesOf } from '#core/theme/themeLibrary.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

const current = 'current'

/** Keeps a look under a name: the present one, or a copy of another. */
export function SaveThemeDialog({ onClose }: { onClose: () => void }) {
  const { skin, saveToLibrary } = useSkin()
  const { currentWorkspace } = useWorkspace()
  const presets = useThemePresets()
  const { data: own = [] } = useQuery(themesOf(currentWorkspace?.id))
  const [source, setSource] = useState(current)
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  const [isShared, setShared] = useState(false)
  const sources = [{ id: current, name: 'Your look now', skin }, ...own, ...presets]
  const save = async () => {
    const chosen = sources.find(({ id }) => id === source)
    if (!chosen || !name.trim()) {
      toast.error('Please enter a name for the theme')
      return { name: 'Please enter a name for the theme' }
    }
    try {
      await saveToLibrary({
        name,
        description,
        skin: chosen.skin,
        workspaceId: isShared ? currentWorkspace?.id : undefined,
      })
    } catch (error) {
      toast.error('Failed to save theme to library')
      throw error
    }
    toast.success(`Saved "${name.trim()}" to your theme library`)
  }
  return (
    <FormDialog title="Save theme" size="sm" onClose={onClose} onSubmit={save}>
      <Field label="From">
        <Select
          value={source}
          onValueChange={setSource}
          options={sources.map((each) => ({ value: each.id, label: each.name }))}
        />
      </Field>
      <Field label="Name" name="name">
        <Input maxLength={100} value={name} onValueChange={setName} />
      </Field>
      <Field label="Description" optional>
        <Input maxLength={200} value={description} onValueChange={setDescription} />
      </Field>
      {reaches(currentWorkspace?.role, 'admin') && (
        <Checkbox
          label={`For everyone in ${currentWorkspace?.name}`}
          checked={isShared}
          onCheckedChange={setShared}
        />
      )}
    </FormDialog>
  )
}
