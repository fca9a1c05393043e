/*
 * Lets somebody write a note on one segment and hands the text back with the segment's id.
 * useDraft holds what is typed until it is saved.
 */
import { Textarea } from '#core/ui/Input.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { Segment } from '../records/segments.ts'

interface SegmentNotesProps {
  segment: Segment
  disabled: boolean
  onSaveNote: (id: string, notes: string) => void
}

/** What a translator wants to remember of a segment. It is kept by itself. */
export function SegmentNotes({ segment, disabled, onSaveNote }: SegmentNotesProps) {
  // A missing note is edited as an empty string, and the text is trimmed on its way out, so a note
  // of nothing but spaces is saved as ''.
  const draft = useDraft(segment.notes ?? '', (text) => onSaveNote(segment.id, text.trim()))
  return (
    <section>
      <h2 className="mb-1.5 font-medium">Notes</h2>
      <Textarea
        rows={2}
        dir="auto"
        maxLength={10_000}
        aria-label="Notes"
        placeholder="Add a note about this segment..."
        disabled={disabled}
        {...draft}
      />
    </section>
  )
}
