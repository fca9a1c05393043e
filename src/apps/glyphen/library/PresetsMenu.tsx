/*
 * Shows the saved filters of the library in a popover, built-in ones apart from the user's own,
 * together with the dialog that saves a new one. Neither part stores anything: choosing, deleting,
 * clearing and saving are reported through callbacks, and the parent changes the filter and the
 * stored presets. The menu asks for a new preset through onCreatePreset, upon which the parent
 * renders the dialog with its current config. Only the user's own presets get a delete button, and
 * deletion is confirmed first.
 */
import { Bookmark, Check, Plus, SlidersHorizontal, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type IconPreset, type PresetConfig, presetIcons, summaryOf } from './iconPresets.ts'

/**
 * Presets come in one list, with built-in and own ones told apart by isBuiltIn. The menu passes on
 * ids or whole presets and leaves their effect to the parent.
 */
interface PresetsMenuProps {
  presets: readonly IconPreset[]
  /**
   * Empty after clearing. An id that no preset carries is handled like no active preset.
   */
  activePresetId: string
  /**
   * Gets the whole preset, since the parent needs its config as well as its id.
   */
  onApplyPreset: (preset: IconPreset) => void
  onDeletePreset: (id: string) => void
  onClearPreset: () => void
  onCreatePreset: () => void
}

export function PresetsMenu({
  presets,
  activePresetId,
  onApplyPreset,
  onDeletePreset,
  onClearPreset,
  onCreatePreset,
}: PresetsMenuProps) {
  // Held here rather than left to the popover, so that applying, clearing and creating can close
  // it from code.
  const [open, setOpen] = useState(false)
  // Undefined when no preset has the active id; the button then reads "Presets" and the "Active"
  // strip is left out.
  const active = presets.find(({ id }) => id === activePresetId)
  // Kept separately because an empty list is replaced by a hint.
  const own = presets.filter(({ isBuiltIn }) => !isBuiltIn)
  // Builds the rows of both sections, so they behave alike; the differences follow from isBuiltIn
  // and the active id.
  const rows = (list: readonly IconPreset[]) =>
    list.map((preset) => (
      <PresetRow
        key={preset.id}
        preset={preset}
        isActive={preset.id === activePresetId}
        onApply={() => {
          // Applying closes the popover, so the filtered grid is no longer covered by it.
          onApplyPreset(preset)
          setOpen(false)
        }}
        onDelete={() => onDeletePreset(preset.id)}
      />
    ))
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="end"
      className="max-h-(--available-height) w-80 overflow-y-auto p-2"
      trigger={
        <Button variant="outline">
          <SlidersHorizontal aria-hidden /> {active?.name ?? 'Presets'}
        </Button>
      }
    >
      <div className="flex items-center justify-between px-1">
        <h2 className="font-medium">Icon Presets</h2>
        <Button
          size="sm"
          variant="ghost"
          onClick={() => {
            // The popover closes first, so it is not left open beneath the dialog that the parent
            // then shows.
            setOpen(false)
            onCreatePreset()
          }}
        >
          <Plus aria-hidden /> New
        </Button>
      </div>
      {active && (
        <div className="my-1 flex items-center justify-between rounded-md bg-muted py-0.5 pr-0.5 pl-2 text-xs">
          <span className="truncate">Active: {active.name}</span>
          <Button
            size="sm"
            variant="ghost"
            onClick={() => {
              // This only drops the mark of the active preset. In the icon library the filter
              // itself stays as it was, so the same icons remain visible.
              onClearPreset()
              setOpen(false)
            }}
          >
            Clear
          </Button>
        </div>
      )}
      <h3 className="px-1 pt-2 pb-1 text-muted-foreground text-xs">Built-in</h3>
      {rows(presets.filter(({ isBuiltIn }) => isBuiltIn))}
      <h3 className="px-1 pt-2 pb-1 text-muted-foreground text-xs">My Presets</h3>
      {own.length > 0 ? (
        rows(own)
      ) : (
        <p className="px-1 pb-1 text-muted-foreground">No custom presets yet</p>
      )}
    </Popover>
  )
}

/**
 * The row gets callbacks already bound to its preset, so they need no id.
 */
interface PresetRowProps {
  preset: IconPreset
  isActive: boolean
  onApply: () => void
  onDelete: () => void
}

/**
 * One preset with its name, a summary of its filter and, if it is the user's own, a delete button.
 * That button stands beside the main button, not inside it, so deleting does not also apply the
 * preset.
 */
function PresetRow({ preset, isActive, onApply, onDelete }: PresetRowProps) {
  // The preset stores only the name of its icon. A name that presetIcons does not have falls back
  // to the bookmark, so an outdated entry still renders.
  const Icon = presetIcons[preset.icon] ?? Bookmark
  // Waits for the answer of the confirm dialog and calls onDelete only if it is yes; otherwise
  // nothing changes.
  const remove = async () => {
    const isSure = await confirm({
      title: 'Delete Preset',
      description: `Are you sure you want to delete "${preset.name}"? This cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) onDelete()
  }
  return (
    <div className="group flex items-center">
      <button
        type="button"
        onClick={onApply}
        className="flex min-w-0 flex-1 items-center gap-2.5 rounded-md px-2 py-1.5 text-left hover:bg-accent"
      >
        <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-1.5">
            <span className="truncate">{preset.name}</span>
            {isActive && <Check aria-label="active" className="size-3.5 shrink-0 text-primary" />}
          </span>
          <span className="block truncate text-muted-foreground text-xs">
            {summaryOf(preset.config)}
          </span>
        </span>
      </button>
      {!preset.isBuiltIn && (
        <IconButton icon={Trash2} label={`Delete ${preset.name}`} size="icon-sm" onClick={remove} />
      )}
    </div>
  )
}

/**
 * The dialog returns the three texts only; the parent adds the config when it creates the preset.
 */
interface SavePresetDialogProps {
  /**
   * Used here just for the summary that is shown above the fields.
   */
  config: PresetConfig | undefined
  onSave: (name: string, description: string, icon: string) => void
  onClose: () => void
}

/**
 * Collects name, description and icon for the present filter. A name of spaces alone can't be
 * submitted, and name and description are trimmed before they are handed over.
 */
export function SavePresetDialog({ config, onSave, onClose }: SavePresetDialogProps) {
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  // Must be a key of presetIcons, as the options of the select are made from those keys.
  const [icon, setIcon] = useState('Bookmark')
  // For collections lucide and tabler with style outline this reads "lucide, tabler • outline".
  // Without collections and with style all it reads "All collections • All styles".
  const current = config
    ? `${config.collections?.join(', ') ?? 'All collections'} • ${config.style === 'all' ? 'All styles' : config.style}`
    : 'No configuration'
  return (
    <FormDialog
      title="Save Icon Preset"
      description="Save your current filter configuration as a reusable preset."
      size="sm"
      submitLabel="Save Preset"
      canSubmit={name.trim() !== ''}
      onClose={onClose}
      onSubmit={async () => onSave(name.trim(), description.trim(), icon)}
    >
      <div className="rounded-md bg-muted px-3 py-2">
        <p className="text-muted-foreground text-xs">Current Configuration</p>
        <p>{current}</p>
      </div>
      <Field label="Name">
        <Input placeholder="My Custom Preset" value={name} onValueChange={setName} />
      </Field>
      <Field label="Description">
        <Textarea
          rows={2}
          placeholder="Describe what this preset is for..."
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <Field label="Icon">
        <Select
          value={icon}
          onValueChange={setIcon}
          options={Object.entries(presetIcons).map(([value, Icon]) => ({
            value,
            label: value,
            icon: <Icon aria-hidden />,
          }))}
        />
      </Field>
    </FormDialog>
  )
}
