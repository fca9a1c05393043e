import { Check, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import { shadeOf, TAG_COLORS } from '../../pages/tags/tagColors.ts'

interface AddBoardColumnProps {
  /** Nothing, or null, when it could not be added. */
  onAdd: (name: string, color: string) => Promise<unknown>
}

export function AddBoardColumn({ onAdd }: AddBoardColumnProps) {
  const [open, setOpen] = useState(false)
  const [name, setName] = useState('')
  const [color, setColor] = useState<string>('blue')
  const [isAdding, setAdding] = useState(false)
  const typed = name.trim()
  const add = async () => {
    if (!typed || isAdding) return
    setAdding(true)
    // What was typed stays until it is stored; the failure has said why it isn't.
    const isStored = (await onAdd(typed, color)) !== null
    setAdding(false)
    if (!isStored) return
    setName('')
    setColor('blue')
    setOpen(false)
  }
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      className="w-64"
      trigger={
        <button
          type="button"
          className="flex h-10 w-70 shrink-0 items-center justify-center gap-1.5 rounded-lg border border-dashed text-muted-foreground hover:bg-muted hover:text-foreground"
        >
          <Plus aria-hidden className="size-4" /> Add Column
        </button>
      }
    >
      <div className="flex flex-col gap-3">
        <Field label="Column name">
          <Input
            autoFocus
            placeholder="Enter column name..."
            value={name}
            onValueChange={setName}
            onKeyDown={(event) => {
              if (event.key === 'Enter') void add()
            }}
          />
        </Field>
        <fieldset className="border-0 p-0">
          <legend className="mb-1.5 p-0 font-medium">Color</legend>
          <div className="flex flex-wrap gap-1.5">
            {TAG_COLORS.map((each) => (
              <button
                key={each}
                type="button"
                title={each}
                aria-label={each}
                aria-pressed={each === color}
                onClick={() => setColor(each)}
                style={{ background: shadeOf(each) }}
                className="grid size-5 place-items-center rounded-full text-white"
              >
                {each === color && <Check aria-hidden className="size-3" />}
              </button>
            ))}
          </div>
        </fieldset>
        {typed && (
          <div className="flex min-w-0 items-center gap-2">
            <span className="text-muted-foreground">Preview</span>
            <TagChip color={color}>
              <span className="truncate">{typed}</span>
            </TagChip>
          </div>
        )}
        <div className="flex items-center justify-between">
          <Button size="sm" disabled={!typed} busy={isAdding} onClick={() => void add()}>
            Add
          </Button>
          <IconButton icon={X} size="icon-sm" label="Close" onClick={() => setOpen(false)} />
        </div>
      </div>
    </Popover>
  )
}
