import { useState } from 'react'
import { useAiModels } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { modelLabel } from '#lib/ai/services.ts'
import { personaIcons } from './personaIcons.ts'
import type { AiPersona, PersonaInput, usePersonas } from './usePersonas.ts'

interface PersonaDialogProps
  extends Pick<ReturnType<typeof usePersonas>, 'create' | 'update' | 'remove'> {
  persona?: AiPersona
  onSaved: () => void
  onClose: () => void
}

const empty: PersonaInput = {
  name: '',
  description: '',
  systemPrompt: '',
  defaultModel: null,
  icon: personaIcons[0],
  scope: 'personal',
}
const usualModel = 'usual'

/** Instructions that the assistant follows, under a name. */
export function PersonaDialog({
  persona,
  create,
  update,
  remove,
  onSaved,
  onClose,
}: PersonaDialogProps) {
  const models = useAiModels()
  const [input, setInput] = useState<PersonaInput>(persona ?? empty)
  const set = (changes: Partial<PersonaInput>) => setInput({ ...input, ...changes })
  const canSave = input.name.trim() !== '' && input.systemPrompt.trim() !== ''

  const save = async () => {
    try {
      if (persona) await update(persona.id, input)
      else await create(input)
    } catch (error) {
      const { message } = error as Error
      toast.error(message || 'Failed to save persona')
      throw new Error('The persona wasn’t saved. What you wrote is still here.')
    }
    toast.success(persona ? 'Persona updated' : 'Persona created')
    onSaved()
  }
  const ask = async () => {
    const yes = await confirm({
      title: `Delete ${persona?.name}?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!yes || !persona) return
    await remove(persona.id).then(onClose, () => toast.error('Failed to delete persona'))
  }
  return (
    <FormDialog
      title={persona ? 'Edit persona' : 'New persona'}
      submitLabel="Save persona"
      size="md"
      canSubmit={canSave}
      onSubmit={save}
      onClose={onClose}
      aside={
        persona && (
          <Button variant="ghost" className="text-destructive" onClick={ask}>
            Delete
          </Button>
        )
      }
    >
      <Field name="name" label="Name">
        <Input name="name" value={input.name} onValueChange={(name) => set({ name })} />
      </Field>
      <Field name="icon" label="Icon">
        <Select
          value={input.icon}
          onValueChange={(icon) => set({ icon })}
          options={personaIcons.map((value) => ({ value: value as string, label: value }))}
        />
      </Field>
      <Field name="description" label="Description" optional className="col-span-2">
        <Input
          name="description"
          value={input.description}
          onValueChange={(description) => set({ description })}
        />
      </Field>
      <Field
        name="systemPrompt"
        label="Instructions"
        className="col-span-2"
        help="What the assistant should be, know and mind."
      >
        <Textarea
          name="systemPrompt"
          maxLength={20_000}
          value={input.systemPrompt}
          onChange={(event) => set({ systemPrompt: event.target.value })}
        />
      </Field>
      {models.length > 1 && (
        <Field name="defaultModel" label="Model" className="col-span-2">
          <Select
            value={input.defaultModel ?? usualModel}
            onValueChange={(model) => set({ defaultModel: model === usualModel ? null : model })}
            options={[
              { value: usualModel, label: 'The one chosen in the chat' },
              ...models.map((value) => ({ value, label: modelLabel(value) })),
            ]}
          />
        </Field>
      )}
      <Checkbox
        checked={input.scope === 'workspace'}
        onCheckedChange={(isShared) => set({ scope: isShared ? 'workspace' : 'personal' })}
        label="Offer it to everyone in this workspace"
        className="col-span-2"
      />
    </FormDialog>
  )
}
