import { format } from 'date-fns'
import { CalendarDays, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { optionOf } from '#lib/databases/model.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import type { CellEditorProps } from '../cells/CellEditor.tsx'
import { DayChoice } from '../cells/DayChoice.tsx'

/** A date in words, with a calendar behind it. */
export function DatePickerField({ property, value, onChange, ...props }: CellEditorProps) {
  const [open, setOpen] = useState(false)
  const day = readLocalDay(value)
  const hasTime = optionOf(property, 'includeTime') === true && String(value).includes('T')
  const shown = day && (hasTime ? new Date(String(value)) : new Date(`${day}T12:00`))
  return (
    <div className="flex items-center gap-1">
      <Popover
        open={open}
        onOpenChange={setOpen}
        trigger={
          <Button
            variant="outline"
            aria-label={property.name}
            className="justify-start font-normal"
          >
            <CalendarDays aria-hidden className="text-muted-foreground" />
            {shown ? format(shown, hasTime ? 'PPP, p' : 'PPP') : 'Pick a date'}
          </Button>
        }
      >
        <DayChoice
          {...props}
          property={property}
          value={value}
          typed=""
          onChange={onChange}
          onClose={() => setOpen(false)}
        />
      </Popover>
      {day && <IconButton icon={X} label="Clear date" onClick={() => onChange(null)} />}
    </div>
  )
}
