/*
 * Lists the labels of the workspace and lets each be renamed, recoloured or deleted in place, with
 * a row below for creating one. The labels come from the app context, while every write goes
 * through `labelRecords`. Only the name being typed and a colour not yet saved are held here as
 * state. Renaming saves when the field loses focus, and recolouring when the colour picker closes.
 */
import { Tags, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { workstepColors } from '../records/configs.ts'
import { labelRecords } from '../records/lists.ts'
import { refreshTaskFigures } from '../records/taskRows.ts'

/** The labels of all projects. One that goes leaves every task. */
export function LabelManager() {
  const { labels, workspaceId } = useWorkstepApp()
  const [name, setName] = useState('')
  const add = async () => {
    if (!name.trim()) return
    // Colours are dealt out in turn by the number of labels there are. With 12 labels and 10
    // colours, 12 % 10 is 2, so the new one gets the third colour, `#3b82f6`. Two labels may share
    // a colour.
    const color = workstepColors[labels.length % workstepColors.length]!
    await labelRecords.add({ workspace_id: workspaceId, name: name.trim(), color })
    // Cleared only once the label is added, so a rejected write leaves the typed name in the
    // field.
    setName('')
  }
  const remove = async (id: string, label: string) => {
    const isSure = await confirm({
      title: `Delete the label “${label}”?`,
      description: 'It leaves the tasks of all projects.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!isSure) return
    await labelRecords.remove(id)
    // Not awaited: the label is already gone, and the row needn't wait for the tasks' figures.
    void refreshTaskFigures()
  }
  return (
    <div className="flex flex-col gap-1">
      {labels.length === 0 && (
        <EmptyHint icon={Tags} title="No labels yet" hint="They are shared by all projects." />
      )}
      {labels.map(({ id, name: label, color }) => (
        <div key={id} className="flex min-h-9 items-center gap-2">
          <LabelColor id={id} label={label} color={color} />
          <Input
            aria-label={`Name of ${label}`}
            defaultValue={label}
            maxLength={100}
            onBlur={(event) => {
              const next = event.target.value.trim()
              // An emptied or unchanged name writes nothing, so merely tabbing through the list
              // causes no updates.
              if (next && next !== label) void labelRecords.update({ id, name: next })
            }}
          />
          <IconButton icon={Trash2} label={`Delete ${label}`} onClick={() => remove(id, label)} />
        </div>
      ))}
      <div className="mt-2 flex gap-2">
        <Input
          aria-label="New label"
          placeholder="Label name"
          value={name}
          maxLength={100}
          onChange={(event) => setName(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            // Keeps Enter from submitting a form that may surround this input.
            event.preventDefault()
            void add()
          }}
        />
        <Button variant="outline" disabled={!name.trim()} onClick={add}>
          Create label
        </Button>
      </div>
    </div>
  )
}

interface LabelColorProps {
  id: string
  label: string
  color: string
}

function LabelColor({ id, label, color }: LabelColorProps) {
  // Undefined means that nothing is being picked, and the stored colour is shown.
  const [picked, setPicked] = useState<string>()
  return (
    <ColorButton
      label={`Color of ${label}`}
      value={picked ?? color}
      onChange={setPicked}
      onClose={async () => {
        // Saved once at closing and not at each change in the picker. The pick is dropped only
        // after the write, or the button would fall back to the old colour while it is under way.
        if (picked && picked !== color) await labelRecords.update({ id, color: picked })
        setPicked(undefined)
      }}
      className="size-6 rounded-full"
    />
  )
}
