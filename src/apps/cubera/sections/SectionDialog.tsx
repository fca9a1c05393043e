import { Smile } from 'lucide-react'
import { useState } from 'react'
import type { BlockSection } from '#core/blockLibrary/blockConfig.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { iconOf, sectionIcons } from '../icons.ts'
import { SectionEmojiPicker } from './SectionEmojiPicker.tsx'
import { sectionColors } from './sectionColors.ts'

export type SectionFields = Omit<BlockSection, 'id' | 'order' | 'isCustom' | 'collapsed'>

interface SectionDialogProps {
  /** Nothing for a new one. */
  section?: BlockSection
  onSave: (fields: SectionFields) => void
  onClose: () => void
}

const borderStyles = [
  { value: 'none', label: 'None' },
  { value: 'solid', label: 'Solid' },
  { value: 'dashed', label: 'Dashed' },
] as const

const choiceClass =
  'grid size-8 place-items-center rounded-md border border-transparent hover:bg-accent'

/** The name and the look of a section. */
export function SectionDialog({ section, onSave, onClose }: SectionDialogProps) {
  const [fields, setFields] = useState<SectionFields>(
    section ?? { label: '', icon: 'Folder', description: '' },
  )
  const change = (changed: Partial<SectionFields>) => setFields({ ...fields, ...changed })
  const { label, icon, description = '', emoji, color, borderStyle = 'solid', gradient } = fields
  const save = () => {
    if (!label.trim()) return
    onSave({ ...fields, label: label.trim(), description: description.trim() || undefined })
    onClose()
  }
  return (
    <Dialog open onOpenChange={onClose} title={section ? 'Edit section' : 'New section'} size="sm">
      <DialogBody>
        <Field label="Name">
          <Input
            value={label}
            onChange={(event) => change({ label: event.target.value })}
            onKeyDown={(event) => event.key === 'Enter' && save()}
          />
        </Field>
        <Field label="Description" optional>
          <Input
            value={description}
            onChange={(event) => change({ description: event.target.value })}
          />
        </Field>
        <Field label="Icon">
          <div className="grid grid-cols-10 gap-0.5">
            {sectionIcons.map((name) => {
              const Icon = iconOf(name, 'section')
              return (
                <button
                  key={name}
                  type="button"
                  aria-label={name}
                  aria-pressed={!emoji && icon === name}
                  onClick={() => change({ icon: name, emoji: undefined })}
                  className={cn(choiceClass, 'aria-pressed:border-primary')}
                >
                  <Icon aria-hidden className="size-4" />
                </button>
              )
            })}
          </div>
          <SectionEmojiPicker
            currentEmoji={emoji}
            onSelect={(chosen) => change({ emoji: chosen })}
            trigger={
              <Button variant="outline" className="self-start">
                {emoji ?? <Smile aria-hidden />} Choose an emoji
              </Button>
            }
          />
        </Field>
        <Field label="Colour">
          <div className="flex flex-wrap gap-1">
            {Object.entries(sectionColors).map(([name, hue]) => (
              <button
                key={name}
                type="button"
                aria-label={name}
                aria-pressed={color === name}
                onClick={() => change({ color: color === name ? undefined : name })}
                className="size-6 rounded-full border-2 border-card aria-pressed:outline-2 aria-pressed:outline-ring"
                style={{ background: hue }}
              />
            ))}
          </div>
        </Field>
        <Field label="Border" layout="row">
          <SegmentedControl
            label="Border"
            options={[...borderStyles]}
            value={borderStyle}
            disabled={!color}
            onValueChange={(style) => change({ borderStyle: style })}
          />
        </Field>
        <Field label="Gradient" layout="row">
          <Switch
            checked={gradient ?? false}
            disabled={!color}
            onCheckedChange={(isOn) => change({ gradient: isOn })}
          />
        </Field>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Cancel</DialogClose>
        <Button disabled={!label.trim()} onClick={save}>
          {section ? 'Save' : 'Add section'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
