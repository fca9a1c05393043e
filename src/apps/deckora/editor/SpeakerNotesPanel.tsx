/*
 * Shows a foldable field for notes whose height can be pulled between two limits. Whether it is
 * open and how high it is belong to the panel, while the field is keyed by the slide's id and
 * mounts anew for each slide, so that the draft of one is not carried into the next. Changes go
 * through `useDraft` to the callback in the props.
 */
import { ChevronDown, ChevronUp, StickyNote } from 'lucide-react'
import { useState } from 'react'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useDraft } from '#core/ui/useDraft.ts'

interface SpeakerNotesPanelProps {
  slideId: string
  notes: string
  /** Without it they are read. `seen` is what stood there before a colleague wrote, too. */
  onNotesChange?: (notes: string, seen?: string) => void
}

/**
 * Limits of the field's height in pixels: pulled up by 400 from 120, it stops at 420.
 */
const [least, most] = [60, 420]

/** What whoever speaks wants to say, below the slide. It stays open from one slide to the next. */
export function SpeakerNotesPanel(props: SpeakerNotesPanelProps) {
  const [isOpen, setOpen] = useState(false)
  const [height, setHeight] = useState(120)
  const Sign = isOpen ? ChevronDown : ChevronUp
  return (
    <section className="shrink-0 border-t bg-background">
      {isOpen && (
        <div
          aria-hidden
          className="h-1.5 cursor-ns-resize hover:bg-primary-tint"
          onPointerDown={(event) => {
            // The moves use the pointer's place and the `height` from the press, so each counts
            // from the start and not from the last move: 50 pixels up from 120 give 170. The last
            // callback puts back the height from before.
            const { clientY } = event
            followMark(
              event,
              (move) => setHeight(Math.min(most, Math.max(least, height + clientY - move.clientY))),
              () => {},
              () => setHeight(height),
            )
          }}
        />
      )}
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex h-8 w-full items-center gap-2 px-3 text-muted-foreground hover:bg-accent"
      >
        <StickyNote aria-hidden className="size-4" />
        Speaker Notes
        <Sign aria-hidden className="ml-auto size-4" />
      </button>
      {isOpen && <NotesField key={props.slideId} {...props} height={height} />}
    </section>
  )
}

function NotesField({ notes, onNotesChange, height }: SpeakerNotesPanelProps & { height: number }) {
  // Without a callback the optional call does nothing, and `readOnly` keeps the text from being
  // changed in the first place.
  const draft = useDraft(notes, (text, seen) => onNotesChange?.(text, seen))
  return (
    <textarea
      aria-label="Speaker Notes"
      dir="auto"
      placeholder="Add speaker notes for this slide..."
      readOnly={!onNotesChange}
      maxLength={50_000}
      {...draft}
      className="block w-full resize-none bg-transparent px-3 py-2 outline-none"
      style={{ height }}
    />
  )
}
