import { Lock } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { exactSum } from '#lib/number.ts'
import { readHours } from '#lib/projects/hours.ts'
import { isLocked } from '#lib/projects/timeEntries.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import type { StoredEntry } from './timeEntries.ts'

interface WeekCellProps {
  label: string
  entries: readonly StoredEntry[]
  isToday: boolean
  onFocus: () => void
  onCommit: (hours: number) => void
  /** Opens what stands behind a sum of several entries. */
  onOpen: () => void
}

/** The neighbour to which an arrow or Enter leads. */
function moveFocus(from: HTMLInputElement, rows: number, columns: number) {
  const cell = from.closest('td')
  const row = cell?.parentElement as HTMLTableRowElement | null
  const body = row?.parentElement as HTMLTableSectionElement | null
  if (!cell || !row || !body) return false
  const next = body.rows[row.sectionRowIndex + rows]?.cells[cell.cellIndex + columns]
  const input = next?.querySelector('input')
  input?.focus()
  return Boolean(input)
}

/** One day of one line: hours are typed right here, and the arrows lead on. */
export function WeekCell({ label, entries, isToday, onFocus, onCommit, onOpen }: WeekCellProps) {
  const { figure } = useFinanceFormats()
  const [typed, setTyped] = useState<string>()
  const field = useRef<HTMLInputElement>(null)
  const running = entries.some(({ timer_started_at }) => timer_started_at !== null)
  const isClosed = entries.some(isLocked)
  const isFixed = isClosed || running || entries.length > 1
  const stored = exactSum(entries.map(({ hours }) => hours))
  // What was typed stays in place until the week shows it, or someone who comes straight back would type
  // behind the new figure.
  const [sent, setSent] = useState<{ over: number; hours: number }>()
  if (sent && sent.over !== stored) setSent(undefined)
  const total = sent?.hours ?? stored
  const hours = typed === undefined ? total : typed.trim() === '' ? 0 : readHours(typed)
  const isWrong = hours === undefined || hours > 24

  const commit = () => {
    if (typed === undefined || isWrong) return
    setTyped(undefined)
    if (hours === total) return
    setSent({ over: stored, hours })
    onCommit(hours)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, currentTarget: input } = event
    const { selectionStart: start, selectionEnd: end, value } = input
    const isWhole = start === 0 && end === value.length
    const moves: Record<string, [number, number] | false> = {
      ArrowUp: [-1, 0],
      ArrowDown: [1, 0],
      ArrowLeft: (isWhole || end === 0) && [0, -1],
      ArrowRight: (isWhole || start === value.length) && [0, 1],
      Enter: [event.shiftKey ? -1 : 1, 0],
    }
    if (key === 'Escape' && typed !== undefined) {
      event.preventDefault()
      event.stopPropagation()
      return setTyped(undefined)
    }
    if (key === 'Enter' && isFixed && entries.length > 0) {
      event.preventDefault()
      return onOpen()
    }
    const move = moves[key]
    if (!move) return
    event.preventDefault()
    if (!moveFocus(input, ...move)) commit()
  }

  return (
    <td className={cn('relative border-l p-0', isToday && 'bg-primary-tint/40')}>
      <input
        ref={field}
        aria-label={label}
        aria-invalid={isWrong || undefined}
        title={isWrong ? 'Enter up to 24 hours, such as 1.5 or 1:30' : undefined}
        inputMode="decimal"
        autoComplete="off"
        readOnly={isFixed}
        value={typed ?? (running ? '●' : total > 0 ? figure(total) : '')}
        onChange={({ target }) => setTyped(target.value)}
        onFocus={({ target }) => {
          target.select()
          onFocus()
        }}
        onBlur={commit}
        onDoubleClick={() => isFixed && onOpen()}
        onKeyDown={onKeyDown}
        className={cn(
          'h-10 w-full bg-transparent text-center tabular-nums outline-none focus:bg-field focus:ring-2 focus:ring-ring focus:ring-inset',
          isFixed && 'cursor-default text-muted-foreground',
          running && 'text-destructive',
          isWrong && 'text-destructive ring-2 ring-destructive ring-inset focus:ring-destructive',
        )}
      />
      {isClosed && (
        <Lock aria-hidden className="absolute top-1 right-1 size-2.5 text-muted-foreground" />
      )}
      {!isClosed && entries.some(({ description }) => description) && (
        <span aria-hidden className="absolute top-1.5 right-1.5 size-1 rounded-full bg-primary" />
      )}
    </td>
  )
}
