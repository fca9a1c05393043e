/*
 * Shows the stage at work on notes held in React state. A gesture comes back through `onChange`,
 * `withChange` merges it into the list, and the new list goes to both `useStage` and `Stage`.
 * Choosing another count gives `Board` a new key, so it starts afresh with new notes and a new
 * view.
 */
import { useState } from 'react'
import type { KeptChange } from '#core/live/keptChange.ts'
import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { SelectionMarks } from './SelectionMarks.tsx'
import { Stage } from './Stage.tsx'
import type { StageElement } from './stage.ts'
import { useStageView } from './stageView.ts'
import { useStage } from './useStage.ts'

interface Note extends StageElement {
  text: string
  color: string
}

const colors = ['#fef3c7', '#dcfce7', '#dbeafe', '#fce7f3']

/**
 * Fills a nearly square grid row by row: 12 notes take 4 columns, so index 5 lands at x 200, y
 * 160. Indexes 3, 20, 37 and so on are turned by 12 degrees.
 */
const notes = (count: number): Note[] =>
  Array.from({ length: count }, (_, i) => ({
    id: String(i),
    x: (i % Math.ceil(Math.sqrt(count))) * 200,
    y: Math.floor(i / Math.ceil(Math.sqrt(count))) * 160,
    width: 180,
    height: 140,
    rotation: i % 17 === 3 ? 12 : 0,
    text: `Idea ${i + 1}`,
    color: colors[i % 4]!,
  }))

/**
 * Changed values win over a note's own; a note without an entry keeps its values, and added ones
 * go last, above the others.
 */
function withChange(held: readonly Note[], { added = [], changed }: KeptChange<Note>) {
  return [...held.map((note) => ({ ...note, ...changed?.get(note.id) })), ...added]
}

/**
 * Stands outside the component so that it stays the same function, without which the memoised
 * items of the stage would render again each time.
 */
const drawNote = ({ text, color }: Note) => (
  <div
    className="grid size-full place-items-center rounded-md text-black shadow-raised"
    style={{ background: color }}
  >
    {text}
  </div>
)

/**
 * The stage has already moved and turned the pen to the note's corner, and restores it afterwards,
 * so the colours and alignment set here don't reach the next note.
 */
function paintNote(pen: CanvasRenderingContext2D, note: Note, zoom: number) {
  pen.fillStyle = note.color
  pen.fillRect(0, 0, note.width, note.height)
  // Below a quarter of full size the text is skipped, which spares work when thousands are
  // painted.
  if (zoom < 0.25) return
  pen.fillStyle = '#000'
  pen.textAlign = 'center'
  pen.fillText(note.text, 90, 74)
}

function Board({ count }: { count: number }) {
  // `count` is read only on mount; a new one takes effect through the key.
  const [elements, setElements] = useState<readonly Note[]>(() => notes(count))
  const view = useStageView({ initial: { x: 40, y: 40, zoom: 1 } })
  const stage = useStage<Note>(view, {
    elements,
    mayEdit: true,
    onChange: (change) => setElements((held) => withChange(held, change)),
    copiesOf: (some) => some.map((note) => ({ ...note, id: crypto.randomUUID() })),
  })
  return (
    <Stage
      stage={stage}
      elements={elements}
      draw={drawNote}
      paint={paintNote}
      marks={<SelectionMarks stage={stage} />}
      label="Board"
      className="h-[30rem] w-full rounded-lg border bg-muted"
    />
  )
}

/** A board of notes: select, move, resize and turn them, or look at five thousand. */
export default function StageGallery() {
  const [count, setCount] = useState('12')
  return (
    <Specimen title="Stage">
      <SegmentedControl
        label="Notes"
        value={count}
        onValueChange={setCount}
        options={[
          { value: '12', label: '12' },
          { value: '5000', label: '5,000' },
        ]}
      />
      <Board key={count} count={Number(count)} />
    </Specimen>
  )
}
