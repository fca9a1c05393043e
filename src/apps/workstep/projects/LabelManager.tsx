import { Tags, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { workstepColors } from '../records/configs.ts'
import { labelRecords } from '../records/lists.ts'
import { refreshTaskFigures } from '../records/useWorkstepTasks.ts'

/** The labels of all projects. One that goes leaves every task. */
export function LabelManager() {
  const { labels, workspaceId } = useWorkstepApp()
  const [name, setName] = useState('')
  const add = async () => {
    if (!name.trim()) return
    const color = workstepColors[labels.length % workstepColors.length]!
    await labelRecords.add({ workspace_id: workspaceId, name: name.trim(), color })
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
    void refreshTaskFigures()
  }
  return (
    <div className="flex flex-col gap-1">
      {labels.length === 0 && (
        <EmptyHint icon={Tags} title="No labels yet" hint="They are shared by all projects." />
      )}
      {labels.map(({ id, name: label, color }) => (
        <div key={id} className="flex min-h-9 items-center gap-2">
          <input
            type="color"
            aria-label={`Color of ${label}`}
            defaultValue={color}
            onBlur={(event) => {
              if (event.target.value !== color) {
                void labelRecords.update({ id, color: event.target.value })
              }
            }}
            className="size-6 shrink-0 cursor-pointer rounded-full border-0 bg-transparent p-0"
          />
          <Input
            aria-label={`Name of ${label}`}
            defaultValue={label}
            maxLength={100}
            onBlur={(event) => {
              const next = event.target.value.trim()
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
