/*
 * Shows the labels a task has and, to those who may edit, opens a popover where labels are
 * switched on and off or a new one is made. The list of labels comes from the app context and the
 * task's own from its label_ids, so no selection is kept here: each press goes out through
 * updateTask and shows once the task itself has changed. The component's own state belongs to the
 * small form for a new label.
 */
import { Check, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { nameKey } from '#lib/text.ts'
import { LabelBadge } from '../parts/TaskBits.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { useProject } from '../project/projectTasks.ts'
import { workstepColors } from '../records/configs.ts'
import { labelRecords } from '../records/lists.ts'

/** A task's labels, with the workspace's others one press away. */
export function LabelPicker({ task }: { task: WorkstepTask }) {
  const { labels, workspaceId } = useWorkstepApp()
  const { canEdit, updateTask } = useProject()
  const [isCreating, setCreating] = useState(false)
  const [name, setName] = useState('')
  // Creating a label resets the name but not the colour, so the next one starts with the colour
  // used last.
  const [color, setColor] = useState(workstepColors[0]!)
  // The badges follow the order of the workspace's list, not that of label_ids, and an id without
  // a label in that list is left out.
  const own = labels.filter(({ id }) => task.label_ids.includes(id))
  // The change names a single label instead of sending the whole list: switching on label a sends
  // { 'label.a': true } and says nothing about the others.
  const toggle = (id: string, isOn: boolean) => updateTask(task.id, { [`label.${id}`]: isOn })
  const create = async () => {
    // The Create button is disabled for a blank name, but Enter in the field comes straight here,
    // so the check is needed again.
    if (!name.trim()) return
    // One that is there already is meant, not a second one.
    const label =
      labels.find((each) => nameKey(each.name) === nameKey(name)) ??
      (await labelRecords.add({ workspace_id: workspaceId, name: name.trim(), color }))
    // The id is needed, so this waits until a new record has been added. It passes true instead of
    // flipping, so typing the name of a label the task already has doesn't take it off.
    toggle(label.id, true)
    setName('')
    setCreating(false)
  }
  const badges =
    own.length > 0 ? (
      own.map((label) => <LabelBadge key={label.id} label={label} />)
    ) : (
      <span className="text-muted-foreground">{canEdit ? 'Add labels…' : 'None'}</span>
    )
  // Readers get the bare badges, or "None", without the button and popover around them.
  if (!canEdit) return <div className="flex flex-wrap gap-1">{badges}</div>
  return (
    <Popover
      title="Labels"
      align="start"
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={own.length ? `Labels: ${own.map((each) => each.name).join(', ')}` : undefined}
          className="flex min-h-7 w-full flex-wrap items-center gap-1 rounded-md px-1 text-left hover:bg-accent"
        >
          {badges}
        </button>
      }
    >
      <div className="flex max-h-64 flex-col overflow-y-auto">
        {labels.length === 0 && !isCreating && (
          <p className="pb-2 text-muted-foreground">No labels yet</p>
        )}
        {labels.map((label) => {
          const isOn = task.label_ids.includes(label.id)
          return (
            <button
              key={label.id}
              type="button"
              aria-pressed={isOn}
              onClick={() => toggle(label.id, !isOn)}
              className={cn(
                'flex h-8 items-center gap-2 rounded-md px-2 text-left hover:bg-accent',
                isOn && 'bg-accent',
              )}
            >
              <span
                aria-hidden
                className="size-2.5 shrink-0 rounded-full"
                style={{ background: label.color }}
              />
              <span className="min-w-0 flex-1 truncate">{label.name}</span>
              {isOn && <Check aria-hidden className="size-4 text-primary" />}
            </button>
          )
        })}
      </div>
      {isCreating ? (
        <div className="mt-2 flex flex-col gap-2 border-t pt-3">
          <Input
            autoFocus
            aria-label="Label name"
            placeholder="Label name"
            value={name}
            maxLength={100}
            onChange={(event) => setName(event.target.value)}
            onKeyDown={({ key, nativeEvent }) =>
              key === 'Enter' && !nativeEvent.isComposing && void create()
            }
          />
          <ColorPalette label="Color" value={color} onChange={setColor} presets={workstepColors} />
          <div className="flex gap-2">
            <Button size="sm" disabled={!name.trim()} onClick={create}>
              Create
            </Button>
            <Button size="sm" variant="ghost" onClick={() => setCreating(false)}>
              Cancel
            </Button>
          </div>
        </div>
      ) : (
        <Button size="sm" variant="ghost" className="mt-1" onClick={() => setCreating(true)}>
          <Plus aria-hidden /> Create label
        </Button>
      )}
    </Popover>
  )
}
