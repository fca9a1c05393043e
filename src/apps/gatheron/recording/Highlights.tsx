import { Pencil, X } from 'lucide-react'
import { useState } from 'react'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { writeLength } from '../parts/length.ts'
import { highlights, type TranscriptHighlight } from '../records/transcripts.ts'

const colors = ['#f59e0b', '#10b981', '#0ea5e9', '#6366f1', '#ec4899', '#ef4444']
export const usualColor = colors[0]!

interface HighlightsProps {
  transcriptId: string
  canEdit: boolean
  onSeek: (seconds: number) => void
}

/** What people marked in a text, with what they have to say about it. */
export function Highlights({ transcriptId, canEdit, onSeek }: HighlightsProps) {
  const { rows } = highlights.useList(transcriptId)
  const [edited, setEdited] = useState<TranscriptHighlight>()
  if (rows.length === 0) {
    return (
      <p className="text-muted-foreground">Mark what matters in the text, and it stands here.</p>
    )
  }
  return (
    <>
      <ul className="divide-y overflow-hidden rounded-lg border bg-card">
        {rows.map((highlight) => {
          const { id, timestamp_start, label, note, color } = highlight
          return (
            <li
              key={id}
              className="flex items-start gap-3 border-l-4 px-4 py-2.5"
              style={{ borderLeftColor: color ?? usualColor }}
            >
              <button
                type="button"
                className="finger-room font-mono text-primary text-xs"
                onClick={() => onSeek(timestamp_start)}
              >
                {writeLength(timestamp_start)}
              </button>
              <span dir="auto" className="min-w-0 flex-1">
                {label}
                {note && (
                  <span className="block whitespace-pre-wrap text-muted-foreground">{note}</span>
                )}
              </span>
              {canEdit && (
                <>
                  <IconButton
                    icon={Pencil}
                    label="Edit highlight"
                    size="icon-sm"
                    onClick={() => setEdited(highlight)}
                  />
                  <IconButton
                    icon={X}
                    label="Remove highlight"
                    size="icon-sm"
                    onClick={() => void highlights.remove(id)}
                  />
                </>
              )}
            </li>
          )
        })}
      </ul>
      {edited && <HighlightDialog highlight={edited} onClose={() => setEdited(undefined)} />}
    </>
  )
}

function HighlightDialog({
  highlight,
  onClose,
}: {
  highlight: TranscriptHighlight
  onClose: () => void
}) {
  const [label, setLabel] = useState(highlight.label)
  const [note, setNote] = useState(highlight.note ?? '')
  const [color, setColor] = useState(highlight.color ?? usualColor)
  return (
    <FormDialog
      title="Edit highlight"
      submitLabel="Save"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        const changed = { label: label.trim(), note: note.trim() || null, color }
        await highlights.update({ id: highlight.id, ...changed })
      }}
    >
      <Field label="Label">
        <Input dir="auto" maxLength={300} value={label} onValueChange={setLabel} />
      </Field>
      <Field label="Note" optional>
        <Textarea
          dir="auto"
          maxLength={5000}
          value={note}
          onChange={({ target }) => setNote(target.value)}
        />
      </Field>
      <Field label="Color">
        <ColorPalette label="Color" presets={colors} value={color} onChange={setColor} />
      </Field>
    </FormDialog>
  )
}
