/*
 * Draws draggable marks over a single selected shape and turns a pull on one of them into a new
 * percentage in the shape's content. The exported component decides whether there is anything to
 * pull, and `Handles` places the marks. They are drawn from the live element, which follows a pull
 * under way, while the arithmetic starts from the stored one. Moves go to the live layer as a
 * patch, and the end of the pull writes the last value to the deck through `update`.
 */
import { flushSync } from 'react-dom'
import { useShown } from '#core/stage/live.ts'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { readText } from '#lib/read.ts'
import {
  type Adjustment,
  type AdjustmentHandle,
  adjustmentHandlesFor,
  adjustmentOf,
} from '../model/shapes.ts'
import type { SlideElement } from '../model/slide.ts'
import { useDeck } from './deckControl.ts'

const cursors = { x: 'ew-resize', y: 'ns-resize', both: 'move' }
/**
 * Gives a whole number from 5 to 120: 3.2 becomes 5, 47.6 becomes 48.
 */
const within = (value: number) => Math.round(Math.min(120, Math.max(5, value)))

/** The yellow marks by which an arrow, a star or a callout is pulled into another form. */
export function ShapeAdjustmentHandles() {
  const { stage, lists } = useDeck()
  // The result is dropped; the call is there so that a change of selection renders this again.
  useValue(stage.selected)
  const [element, ...others] = stage.selection()
  if (!element || others.length || element.type !== 'shape' || !lists().canEdit) return null
  return <Handles element={element} />
}

function Handles({ element: stored }: { element: SlideElement }) {
  const { stage, update } = useDeck()
  const element = useShown(stage.live, stored)
  const { x, y, width, height, rotation, content } = element
  const handles = adjustmentHandlesFor(readText(content.shapeType, ''), content)
  if (!handles.length) return null
  const press =
    ({ param, axis }: AdjustmentHandle) =>
    (event: React.PointerEvent) => {
      const { zoom } = stage.view.get()
      const from = { x: event.clientX, y: event.clientY }
      // Read once at the press. Each move adds its full distance from the press to these values,
      // so rounding does not pile up from move to move.
      const start = adjustmentOf(stored.content, param)
      const startY = adjustmentOf(stored.content, 'adjustTailY')
      let change: Partial<Record<Adjustment, number>> | undefined
      followMark(
        event,
        ({ clientX, clientY }) => {
          // Screen pixels become a percentage of the shape's size: 30 px at zoom 1.5 on a shape
          // 200 wide give 30 / 300 * 100 = 10.
          const dx = ((clientX - from.x) / (zoom * width)) * 100
          const dy = ((clientY - from.y) / (zoom * height)) * 100
          change =
            axis === 'both'
              ? { adjustTailX: within(start + dx), adjustTailY: within(startY + dy) }
              : { [param]: within(start + (axis === 'x' ? dx : dy)) }
          // The stored content is spread first, so that the patch carries the other content fields
          // along with the changed one.
          stage.live.patch(new Map([[stored.id, { content: { ...stored.content, ...change } }]]))
        },
        () => {
          // `change` is still undefined if the pointer never moved, so a mere press writes
          // nothing. `flushSync` has React render the state set by `update` before going on.
          if (change)
            flushSync(() => update(stored.id, { content: { ...stored.content, ...change } }))
        },
        stage.live.clear,
      )
    }
  return (
    <div
      className="pointer-events-none absolute"
      style={{ left: x, top: y, width, height, rotate: rotation ? `${rotation}deg` : undefined }}
    >
      {handles.map((handle) => (
        <span
          key={handle.id}
          aria-hidden
          onPointerDown={press(handle)}
          className="pointer-events-auto absolute size-3 border border-[#B45309] bg-[#FBBF24]"
          style={{
            left: `${handle.x}%`,
            top: `${handle.y}%`,
            translate: '-50% -50%',
            rotate: '45deg',
            scale: 'calc(var(--px) / 1px)',
            cursor: cursors[handle.axis],
          }}
        />
      ))}
    </div>
  )
}
