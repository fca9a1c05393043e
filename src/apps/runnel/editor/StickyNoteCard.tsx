/*
 * Draws one sticky note on the canvas and reports presses, new text, a new colour and deletion by
 * the note's id. Dragging is not done here: `onPress` hands the pointer to the canvas, which
 * passes back a note with a shifted position. The text lives in the textarea while someone types
 * and is reported when the field loses focus.
 */
import { X } from 'lucide-react'
import { memo, type PointerEvent } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { RunnelNote } from '../model/workflow.ts'

/**
 * The keys are both the colour names stored in a note and the buttons offered below it. A note
 * with an unknown colour looks yellow, so that entry has to stay.
 */
const looks: Record<string, { note: string; dot: string } | undefined> = {
  yellow: { note: 'bg-yellow-100 dark:bg-yellow-900/60', dot: 'bg-yellow-400' },
  blue: { note: 'bg-blue-100 dark:bg-blue-900/60', dot: 'bg-blue-400' },
  green: { note: 'bg-green-100 dark:bg-green-900/60', dot: 'bg-green-400' },
  pink: { note: 'bg-pink-100 dark:bg-pink-900/60', dot: 'bg-pink-400' },
  purple: { note: 'bg-purple-100 dark:bg-purple-900/60', dot: 'bg-purple-400' },
}

interface StickyNoteCardProps {
  note: RunnelNote
  isDragging: boolean
  /**
   * Not called for presses on the text or on a button, which would otherwise begin a drag instead
   * of doing their own work.
   */
  onPress: (id: string, event: PointerEvent) => void
  onUpdate: (id: string, values: Partial<RunnelNote>) => void
  onDelete: (id: string) => void
}

export const StickyNoteCard = memo(function StickyNoteCard({
  note,
  isDragging,
  onPress,
  onUpdate,
  onDelete,
}: StickyNoteCardProps) {
  // `text` is the stored text. On blur it is compared with the field, so leaving a note unchanged
  // causes no update.
  const { id, position, width, height, color, text } = note
  return (
    <div
      onPointerDown={(event) =>
        !(event.target as Element).closest('textarea, button') && onPress(id, event)
      }
      className={cn(
        'group absolute flex cursor-grab flex-col rounded-md p-2 pt-4 shadow-raised',
        (looks[color] ?? looks.yellow)?.note,
        isDragging && 'opacity-70',
      )}
      style={{ width, minHeight: height, transform: `translate(${position.x}px, ${position.y}px)` }}
    >
      <textarea
        aria-label="Note"
        placeholder="Type a note..."
        defaultValue={text}
        onBlur={(event) =>
          event.target.value !== text && onUpdate(id, { text: event.target.value })
        }
        className="field-sizing-content w-full flex-1 resize-none bg-transparent outline-none"
      />
      <button
        type="button"
        aria-label="Delete this note"
        onClick={() => onDelete(id)}
        className="absolute top-1 right-1 not-group-hover:out-of-sight"
      >
        <X aria-hidden className="size-3.5" />
      </button>
      <span className="absolute inset-x-0 -bottom-2 flex justify-center gap-1.5 not-group-hover:out-of-sight">
        {Object.entries(looks).map(([name, look]) => (
          <button
            key={name}
            type="button"
            aria-label={`Make it ${name}`}
            aria-pressed={name === color}
            onClick={() => onUpdate(id, { color: name })}
            className={cn(
              'size-3.5 rounded-full border border-card',
              look?.dot,
              name === color && 'scale-130',
            )}
          />
        ))}
      </span>
    </div>
  )
})
