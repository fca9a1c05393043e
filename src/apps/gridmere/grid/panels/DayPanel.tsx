import { Button } from '#core/ui/Button.tsx'
import { Calendar } from '#core/ui/Calendar.tsx'
import { readLocalDay } from '#lib/formula/values.ts'
import type { CellPanelProps } from '../cellTypes.ts'

/** A day is stored as it stands, so that it is the same one everywhere. */
export function DayPanel({ value, onChange, onClose }: CellPanelProps) {
  const day = readLocalDay(value)
  const choose = (next: string | null) => {
    onChange(next)
    onClose()
  }
  return (
    <>
      <Calendar value={day} onSelect={(next) => choose(next === day ? null : next)} />
      {day && (
        <Button variant="ghost" size="sm" onClick={() => choose(null)} className="mt-1 w-full">
          Clear date
        </Button>
      )}
    </>
  )
}
