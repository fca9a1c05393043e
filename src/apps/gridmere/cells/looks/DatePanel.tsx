import { useState } from 'react'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Input } from '#core/ui/Input.tsx'
import { optionOf } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import type { CellPanelProps } from '../../grid/cellTypes.ts'

/** Long enough to see which day was chosen. */
const pause = 50

/** A date to type, or to choose from its month. */
export function DatePanel({ property, value, typed, onChange, onMove }: CellPanelProps) {
  const hasTime = optionOf(property, 'includeTime') === true
  const [text, setText] = useState(typed || cellText(property, value))
  const [isWrong, setWrong] = useState(false)
  const day = readLocalDay(value)
  const leave = (down: number, right: number) => setTimeout(() => onMove(down, right), pause)

  const store = (): boolean => {
    if (text.trim() === cellText(property, value)) return true
    const next = text.trim() === '' ? null : ownWriting.read(property, text)
    setWrong(next === undefined)
    if (next === undefined) return false
    onChange(next)
    return true
  }
  /** A day is stored as it stands, so that it is the same one everywhere; a time belongs to a moment. */
  const choose = (next: string) => {
    const before = hasTime && typeof value === 'string' ? new Date(value) : undefined
    if (next === day) onChange(null)
    else if (before && value !== day) {
      const [year, month, date] = next.split('-').map(Number)
      before.setFullYear(year!, month! - 1, date)
      onChange(before.toISOString())
    } else onChange(next)
    leave(1, 0)
  }
  return (
    <>
      <Input
        autoFocus={typed !== ''}
        aria-label={property.name}
        aria-invalid={isWrong || undefined}
        placeholder={hasTime ? '2025-02-11 15:05' : '2025-02-11'}
        value={text}
        onFocus={({ currentTarget }) => {
          if (!typed) currentTarget.select()
        }}
        onValueChange={(next) => {
          setText(next)
          setWrong(false)
        }}
        onKeyDown={(event) => {
          const { key, shiftKey } = event
          if (key !== 'Enter' && !(key === 'Tab' && text !== cellText(property, value))) return
          event.preventDefault()
          if (!store()) return
          if (key === 'Enter') leave(shiftKey ? -1 : 1, 0)
          else leave(0, shiftKey ? -1 : 1)
        }}
        className="mb-2 w-full"
      />
      {isWrong && (
        <p role="alert" className="mb-2 text-destructive text-xs">
          “{text}” is no date. Write it as 2025-02-11 or 11 Feb 2025.
        </p>
      )}
      <div
        onKeyDownCapture={(event) => {
          // Enter on the day that stands there keeps it; only a press takes it out.
          if (event.key !== 'Enter' || (event.target as Element).ariaPressed !== 'true') return
          event.preventDefault()
          leave(1, 0)
        }}
      >
        <Calendar value={day} onSelect={choose} takesFocus={typed === ''} />
      </div>
    </>
  )
}
