import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { formatDay } from '#core/views/spans.ts'
import { selectOptions } from '#lib/databases/model.ts'
import type { Day } from '#lib/day.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import type { PropertyRecord } from '../tableRecords.ts'

interface QuickAddEventProps {
  day: Day
  /** The property by whose options events are coloured. */
  color: PropertyRecord | undefined
  onAdd: (day: Day, title: string, optionId: string | undefined) => void
  onClose: () => void
}

/** Puts an event on a day, with its title and option. The rest can follow when it is opened. */
export function QuickAddEvent({ day, color, onAdd, onClose }: QuickAddEventProps) {
  const [title, setTitle] = useState('')
  const [chosen, setChosen] = useState<string>()
  const options = color ? selectOptions(color) : []
  const add = () => {
    onAdd(day, title.trim(), chosen)
    onClose()
  }
  return (
    <div className="flex w-72 flex-col gap-3 p-1">
      <div className="font-medium">
        {formatDay(day, { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' })}
      </div>
      <Input
        autoFocus
        aria-label="Event title"
        placeholder="Event title"
        value={title}
        onValueChange={setTitle}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          add()
        }}
      />
      {options.length > 0 && (
        <fieldset className="border-0 p-0">
          <legend className="mb-1 p-0 text-muted-foreground text-xs">
            {color?.name || 'Status'}
          </legend>
          <div className="flex flex-wrap gap-1">
            {options.map((option) => (
              <button
                key={option.id}
                type="button"
                aria-pressed={option.id === chosen}
                onClick={() => setChosen(option.id === chosen ? undefined : option.id)}
                className="flex max-w-full rounded-sm opacity-70 aria-pressed:opacity-100 aria-pressed:ring-2 aria-pressed:ring-primary"
              >
                <TagChip color={option.color}>
                  <span className="truncate">{option.name}</span>
                </TagChip>
              </button>
            ))}
          </div>
        </fieldset>
      )}
      <div className="flex items-center gap-1">
        <span className="mr-auto text-muted-foreground text-xs">Press Enter to save</span>
        <Button variant="ghost" size="sm" onClick={onClose}>
          Cancel
        </Button>
        <Button size="sm" onClick={add}>
          Add
        </Button>
      </div>
    </div>
  )
}
