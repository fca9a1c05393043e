import { useEffect } from 'react'
import { useShown } from '#core/stage/live.ts'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { middleOf, type Point, turned } from '#lib/shapes/box.ts'
import { pointsOf } from '../elements/LineElement.tsx'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'

/** Where the points of a line stand on the board. */
export function placedPoints(element: BoardElement): Point[] {
  const { x, y, rotation } = element
  const middle = middleOf(element)
  return pointsOf(element).map(([px, py]) => turned({ x: x + px, y: y + py }, middle, rotation))
}

/** A line through other points: its box goes with them, and nothing of it is turned any more. */
export function throughPoints(
  { content }: BoardElement,
  points: readonly Point[],
): Partial<BoardElement> {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return {
    x,
    y,
    width: Math.max(1, Math.max(...xs) - x),
    height: Math.max(1, Math.max(...ys) - y),
    rotation: 0,
    content: { ...content, points: points.map((point) => [point.x - x, point.y - y]) },
  }
}

/** The points of the line that is worked on: pulled, added between two others, and taken away. */
export function PointEditor() {
  const board = useBoard()
  const element = board.stage.element(useValue(board.edited) ?? '')
  const isLine = element?.type === 'line' || element?.type === 'arrow'
  return isLine ? <Points key={element.id} element={element} /> : null
}

function Points({ element: stored }: { element: BoardElement }) {
  const board = useBoard()
  const { live, view } = board.stage
  const { id } = stored
  const points = placedPoints(useShown(live, stored))
  const write = (next: readonly Point[]) => board.update(id, throughPoints(stored, next))

  useEffect(() => {
    const close = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      board.endEditing()
    }
    addEventListener('keydown', close, true)
    return () => removeEventListener('keydown', close, true)
  }, [board])

  const pull = (at: number) => (press: React.PointerEvent) => {
    const { zoom } = view.get()
    const start = points[at]!
    let next: readonly Point[] | undefined
    followMark(
      press,
      (event) => {
        next = points.with(at, {
          x: start.x + (event.clientX - press.clientX) / zoom,
          y: start.y + (event.clientY - press.clientY) / zoom,
        })
        live.patch(new Map([[id, throughPoints(stored, next)]]))
      },
      () => {
        if (next) write(next)
        live.clear()
      },
      live.clear,
    )
  }
  const handle = (point: Point) => ({
    'data-stage-own': true,
    style: {
      left: point.x,
      top: point.y,
      translate: '-50% -50%',
      scale: 'calc(var(--px) / 1px)',
    },
  })
  const round = 'pointer-events-auto absolute rounded-full border-primary'
  return (
    <>
      {points.slice(1).map((to, i) => {
        const from = points[i]!
        const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
        return (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place
            key={`between ${i}`}
            type="button"
            aria-label={`Add a point after point ${i + 1}`}
            title="Double-click to add a point"
            className={`${round} size-2 cursor-crosshair bg-primary opacity-60`}
            {...handle(middle)}
            onDoubleClick={() => write(points.toSpliced(i + 1, 0, middle))}
          />
        )
      })}
      {points.map((point, i) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place
          key={i}
          type="button"
          aria-label={`Point ${i + 1}`}
          title="Drag to move, double-click to remove"
          className={`${round} size-2.5 cursor-grab border-[1.5px] bg-background active:cursor-grabbing`}
          {...handle(point)}
          onPointerDown={pull(i)}
          onDoubleClick={() => points.length > 2 && write(points.toSpliced(i, 1))}
        />
      ))}
    </>
  )
}
