import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { iconOf, presetIcons } from '../icons.ts'

interface SavePresetDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  onSave: (name: string, description: string, icon: string) => void
}

const empty = { name: '', description: '', icon: 'Bookmark' }

const options = presetIcons.map((name) => {
  const Icon = iconOf(name, 'preset')
  return { value: name, label: name, icon: <Icon aria-hidden /> }
})

export function SavePresetDialog({ open, onOpenChange, onSave }: SavePresetDialogProps) {
  const [{ name, description, icon }, setFields] = useState(empty)
  const change = (changed: Partial<typeof empty>) =>
    setFields((fields) => ({ ...fields, ...changed }))
  const close = () => {
    onOpenChange(false)
    setFields(empty)
  }
  return (
    <Dialog
      open={open}
      onOpenChange={(next) => (next ? onOpenChange(true) : close())}
      title="Save Current Configuration"
      description="Save your current block settings as a reusable preset."
      size="sm"
    >
      <DialogBody>
        <Field label="Name">
          <Input
            value={name}
            placeholder="My Custom Preset"
            onChange={(event) => change({ name: event.target.value })}
          />
        </Field>
        <Field label="Description">
          <Textarea
            rows={2}
            value={description}
            placeholder="Describe what this preset is for..."
            onChange={(event) => change({ description: event.target.value })}
          />
        </Field>
        <Field label="Icon">
          <Select options={options} value={icon} onValueChange={(next) => change({ icon: next })} />
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={close}>
          Cancel
        </Button>
        <Button
          disabled={!name.trim()}
          onClick={() => {
            onSave(name.trim(), description.trim(), icon)
            close()
          }}
        >
          Save Preset
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
