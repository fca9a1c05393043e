import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { useOnLeave } from '#core/ui/useOnLeave.ts'
import type { LinkedTables, SelectOption } from '#lib/databases/model.ts'
import type { PropertyRecord } from '../tableRecords.ts'
import { CellContent } from './CellContent.tsx'
import { CellPanel, opensPanel } from './CellPanel.tsx'
import { fieldOf, isComputed, plainText, ratingByKey, readTyped, startsValue } from './editing.ts'
import { previewStars, Stars, starAt, starsText } from './Stars.tsx'

export interface CellEditorProps {
  property: PropertyRecord
  value: unknown
  linked: LinkedTables
  canEdit: boolean
  onChange: (value: unknown) => void
  /** Gives a select column other options. */
  onOptions: (options: readonly SelectOption[]) => void
  className?: string
}

const box =
  'group/row flex min-h-8 w-full min-w-0 items-center rounded-md px-2.5 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring'

/** One cell outside of a table: it is read until somebody presses it, or a key on it. */
export function CellEditor(props: CellEditorProps) {
  const { property, value, linked, canEdit, onChange, className } = props
  const { type, name } = property
  if (type === 'checkbox') {
    return (
      <span className={cn(box, className)}>
        <Checkbox
          aria-label={name}
          checked={value === true}
          disabled={!canEdit}
          onCheckedChange={onChange}
        />
      </span>
    )
  }
  if (!canEdit || isComputed(property)) {
    return (
      <span className={cn(box, className)}>
        <CellContent property={property} value={value} linked={linked} />
      </span>
    )
  }
  if (type === 'rating') return <RatingCell {...props} />
  return opensPanel(type) ? <ChosenCell {...props} /> : <TypedCell {...props} />
}

function RatingCell({ property, value, onChange, className }: CellEditorProps) {
  const rate = (stars: number) => onChange(stars === value ? null : stars)
  return (
    <div
      role="slider"
      tabIndex={0}
      data-editable
      aria-label={property.name}
      aria-valuenow={typeof value === 'number' ? value : 0}
      aria-valuetext={starsText(typeof value === 'number' ? value : 0)}
      onMouseMove={previewStars}
      onClick={(event) => {
        const star = starAt(event)
        if (star) rate(star)
      }}
      onKeyDown={(event) => {
        const next = ratingByKey(property, value, event.key)
        if (next === undefined) return
        event.preventDefault()
        if (next !== value) onChange(next)
      }}
      className={cn(box, className)}
    >
      <Stars property={property} value={value} />
    </div>
  )
}

function ChosenCell({ className, ...props }: CellEditorProps) {
  const [open, setOpen] = useState(false)
  const { property, onChange } = props
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      trigger={
        <button
          type="button"
          aria-label={property.name}
          onKeyDown={({ key }) => {
            if (key === 'F2') setOpen(true)
            if (property.type === 'date' && (key === 'Delete' || key === 'Backspace'))
              onChange(null)
          }}
          className={cn(box, className)}
        >
          <CellContent {...props} />
        </button>
      }
    >
      <CellPanel {...props} typed="" onClose={() => setOpen(false)} />
    </Popover>
  )
}

function TypedCell({ property, value, linked, onChange, className }: CellEditorProps): ReactNode {
  const [typed, setTyped] = useState<string>()
  const text = plainText(property, value)
  const commit = () => {
    setTyped(undefined)
    if (typed === undefined || typed === text) return
    const next = readTyped(property, typed)
    if (next !== undefined) onChange(next)
  }
  useOnLeave(commit)
  if (typed === undefined) {
    const begin = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey } = event
      if (key === 'Enter' || key === 'F2') setTyped(text)
      else if (!ctrlKey && !metaKey && !altKey && startsValue(property, key)) setTyped(key)
      else return
      event.preventDefault()
    }
    return (
      // biome-ignore lint/a11y/useSemanticElements: it may hold a link, which a button can't.
      <div
        role="button"
        tabIndex={0}
        aria-label={`${property.name}: ${text || 'empty'}`}
        onClick={({ target }) => !(target as Element).closest('a') && setTyped(text)}
        onKeyDown={begin}
        className={cn(box, 'cursor-text', className)}
      >
        <CellContent property={property} value={value} linked={linked} />
      </div>
    )
  }
  return (
    <input
      {...fieldOf(property)}
      // biome-ignore lint/a11y/noAutofocus: it stands in for what was just pressed.
      autoFocus
      aria-label={property.name}
      value={typed}
      onFocus={({ target }) => typed === text && target.select()}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={commit}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') commit()
        if (event.key !== 'Escape') return
        // The panel around it would close as well.
        event.stopPropagation()
        setTyped(undefined)
      }}
      className={cn(box, 'bg-field ring-2 ring-ring', className)}
    />
  )
}
