/*
 * Lays handles over the points of a line or arrow and turns drags and double-clicks on them into
 * changes of that element. PointEditor settles which element this is, and shows nothing unless it
 * is unlocked, editable and the select tool is in hand. Points draws the handles from the element
 * as it is shown live, so they follow a drag, but builds each change from the stored element. A
 * drag goes to the stage's live layer while it moves, and to the board once when it ends.
 */
import { useEffect } from 'react'
import { useShown } from '#core/stage/live.ts'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import type { Point } from '#lib/shapes/box.ts'
import { endPort, portPoint } from '#lib/shapes/connectorPath.ts'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'
import { holderAt, holdsOf, placedPoints, throughPoints, withHolds } from './heldEnds.ts'

/**
 * The points of a line. The ends of the selected one are pulled at once; on the one that is worked on others are added
 * between them, and taken away.
 */
export function PointEditor() {
  const board = useBoard()
  const editedId = useValue(board.edited)
  const selected = useValue(board.stage.selected)
  const isSelecting = useValue(board.tool) === 'select'
  // The edited element goes before the selection; with none edited, a selection counts only if it
  // holds exactly one.
  const element = board.stage.element(editedId ?? (selected.size === 1 ? [...selected][0]! : ''))
  const isLine = element?.type === 'line' || element?.type === 'arrow'
  if (!isLine || element.is_locked || !isSelecting || !board.lists().canEdit) return null
  return <Points key={element.id} element={element} isEdited={element.id === editedId} />
}

function Points({ element: stored, isEdited }: { element: BoardElement; isEdited: boolean }) {
  const board = useBoard()
  const { live, view } = board.stage
  const { id } = stored
  const points = placedPoints(useShown(live, stored))
  const write = (next: readonly Point[]) => board.update(id, throughPoints(stored, next))

  // Listening in the capture phase on the window takes Enter and Escape before the handlers
  // further down, and stopPropagation keeps the key from them. Removing needs the same capture
  // flag, or the listener would stay.
  useEffect(() => {
    if (!isEdited) return
    const close = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      board.endEditing()
    }
    addEventListener('keydown', close, true)
    return () => removeEventListener('keydown', close, true)
  }, [board, isEdited])

  /** An end of an arrow that comes to an element holds there. */
  const pulledTo = (at: number, to: Point, isFree: boolean) => {
    // 0 is the start, 1 the other end, undefined a point between: of four points, 3 gives 1 and 2
    // gives undefined. Only an arrow's ends can hold an element.
    const end = at === 0 ? 0 : at === points.length - 1 ? 1 : undefined
    if (stored.type !== 'arrow' || end === undefined) {
      return throughPoints(stored, points.with(at, to))
    }
    const holds = holdsOf(stored)
    const holder = isFree ? undefined : holderAt(board.lists().elements, to, view.get().zoom)
    // An end doesn't take hold of the element that the opposite end already holds.
    const isOther = holder && holder.id !== holds[1 - end]?.elementId
    // The neighbouring point goes into the choice of the port: the second for the start, the last
    // but one for the other end.
    const port = isOther ? endPort(holder, to, points.at(end ? -2 : 1)!) : undefined
    const next = holds.with(end, port && { elementId: holder!.id, port })
    // Both holds are set to null before the new ones are spread over them, so an end that was
    // pulled free doesn't keep its old hold from the stored content.
    const content = { ...stored.content, startsAt: null, endsAt: null, ...withHolds(next) }
    return throughPoints({ content }, points.with(at, port ? portPoint(holder!, port) : to))
  }

  // The pointer's way is measured from the press and divided by the zoom of that moment: 50 pixels
  // at zoom 2 move the point by 25 units.
  const pull = (at: number) => (press: React.PointerEvent) => {
    const { zoom } = view.get()
    const start = points[at]!
    let patch: Partial<BoardElement> | undefined
    followMark(
      press,
      (event) => {
        const to = {
          x: start.x + (event.clientX - press.clientX) / zoom,
          y: start.y + (event.clientY - press.clientY) / zoom,
        }
        patch = pulledTo(at, to, event.ctrlKey || event.metaKey)
        live.patch(new Map([[id, patch]]))
      },
      () => {
        // With no move there is no patch, and nothing is written. The board is changed before the
        // live layer is cleared, so that the line doesn't jump back in between.
        if (patch) board.update(id, patch)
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
      {(isEdited ? points.slice(1) : []).map((to, i) => {
        // Since the list starts at the second point, i counts the stretches: points[i] is where
        // one begins. For (0,0), (10,0), (10,20) the middles are (5,0) and (10,10), and a
        // double-click on the second puts it in at index 2.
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
      {points.map((point, i) => {
        const isEnd = i === 0 || i === points.length - 1
        // Points between the ends show only while the line is edited. Removing one takes more than
        // two points, so that a line keeps both its ends.
        if (!isEdited && !isEnd) return null
        return (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place
            key={i}
            type="button"
            aria-label={`Point ${i + 1}`}
            title={isEdited ? 'Drag to move, double-click to remove' : 'Drag to move'}
            className="pointer-events-auto absolute grid size-5 cursor-grab place-items-center active:cursor-grabbing"
            {...handle(point)}
            onPointerDown={pull(i)}
            onDoubleClick={() => isEdited && points.length > 2 && write(points.toSpliced(i, 1))}
          >
            <span className="size-3 rounded-full border-[1.5px] border-primary bg-background" />
          </button>
        )
      })}
    </>
  )
}
