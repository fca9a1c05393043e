import { type DragEvent, useRef } from 'react'
import type { SigningField } from './fieldCategories.ts'

interface SigningFieldCardProps {
  field: SigningField
  /** How many of them stand in the text. */
  count: number
  recipientColor?: string
  onSingleClick: () => void
  onDoubleClick: () => void
  onDragStart: (event: DragEvent) => void
}

/** A kind of field, to be dragged into the text. */
export function SigningFieldCard({
  field: { icon: Icon, label, description },
  count,
  recipientColor = 'var(--primary)',
  onSingleClick,
  onDoubleClick,
  onDragStart,
}: SigningFieldCardProps) {
  const isDragging = useRef(false)
  return (
    <button
      type="button"
      draggable
      aria-label={count > 0 ? `${label}, ${count} placed` : label}
      onDragStart={(event) => {
        event.stopPropagation()
        isDragging.current = true
        onDragStart(event)
      }}
      onDragEnd={() => {
        // Some browsers end a drag with a click.
        setTimeout(() => {
          isDragging.current = false
        }, 100)
      }}
      onClick={() => {
        if (!isDragging.current) onSingleClick()
      }}
      onDoubleClick={(event) => {
        event.stopPropagation()
        if (!isDragging.current) onDoubleClick()
      }}
      className="relative flex cursor-grab flex-col gap-1.5 rounded-lg border bg-card p-2 text-left transition-colors hover:border-input hover:bg-muted active:cursor-grabbing"
    >
      <span
        aria-hidden
        className="grid size-7 place-items-center rounded-md"
        style={{
          color: recipientColor,
          backgroundColor: `color-mix(in oklab, ${recipientColor} 12%, transparent)`,
        }}
      >
        <Icon className="size-4" />
      </span>
      <span className="min-w-0 max-w-full">
        <span className="block truncate font-medium text-xs">{label}</span>
        <span className="block truncate text-2xs text-muted-foreground">{description}</span>
      </span>
      {count > 0 && (
        <span
          aria-hidden
          className="absolute top-1.5 right-1.5 grid h-4.5 min-w-4.5 place-items-center rounded-full px-1 font-semibold text-2xs text-white tabular-nums"
          style={{ backgroundColor: recipientColor }}
        >
          {count}
        </span>
      )}
    </button>
  )
}
