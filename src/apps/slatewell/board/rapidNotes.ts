import { toBoard } from '#core/stage/view.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Point } from '#lib/shapes/box.ts'
import type { BoardControl } from './boardControl.ts'

/** The colours of notes, one after the other. */
export const notePalette = [
  '#fef3c7',
  '#dcfce7',
  '#dbeafe',
  '#fce7f3',
  '#f3e8ff',
  '#ffedd5',
  '#fee2e2',
  '#ccfbf1',
] as const

export interface NoteRequest {
  text: string
  color: string
}

/** A note for each line that says something. */
export const notesOf = (text: string): NoteRequest[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line, i) => ({ text: line, color: notePalette[i % notePalette.length]! }))

/** The notes of a list that was copied elsewhere: three or more short lines. Anything else is a text. */
export function ideasIn(text: string): NoteRequest[] | undefined {
  const notes = notesOf(text.replace(/^[ ]*([-*•–]|\d+[.)])[ ]+/gm, ''))
  const isList = notes.length > 2 && notes.length <= 200
  return isList && notes.every((note) => note.text.length <= 120) ? notes : undefined
}

/** Puts notes on the board in a grid, a quarter into the view or from a point on. All of them are one step. */
export function createStickies(
  board: BoardControl,
  notes: readonly NoteRequest[],
  at?: Point,
): void {
  const { view } = board.stage
  const { width, height } = view.size.get()
  const origin = at ?? toBoard(view.get(), { x: width / 4, y: height / 4 })
  const across = Math.ceil(Math.sqrt(notes.length))
  const ids = board.create(
    notes.map(({ text, color }, i) => ({
      type: 'sticky',
      x: origin.x + (i % across) * 200,
      y: origin.y + Math.floor(i / across) * 160,
      width: 180,
      height: 140,
      style: {
        fill: color,
        fontSize: 13,
        shadowEnabled: true,
        shadowX: 2,
        shadowY: 2,
        shadowBlur: 6,
        shadowColor: 'rgba(0,0,0,0.08)',
      },
      content: { text },
    })),
  )
  board.stage.select(ids)
  toast.success(`Created ${counted(notes.length, 'sticky note')}`)
}
