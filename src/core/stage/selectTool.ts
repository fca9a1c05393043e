/*
 * Turns a press on the board into a gesture whose handlers the caller runs as the pointer goes on.
 * A press on empty board pulls a frame that selects while it grows; a press on an element selects
 * at once, and moves the selection only after the pointer has clearly left its place. While a drag
 * lasts only the live offset, the guides and the copies left behind change; the elements are
 * written at its end, as one change.
 */
import { flushSync } from 'react-dom'
import { boxBetween, type Point } from '#lib/shapes/box.ts'
import { type Gesture, movedBy, type StageControl, type StageElement } from './stage.ts'

/** A press that trembles is a click. */
const threshold = 3

/** Whether the pointer has left the place where it was pressed. */
export function hasMoved(from: { clientX: number; clientY: number }, to: PointerEvent): boolean {
  // Measured on the screen, whatever the zoom, and for each axis by itself: 3 across and 3 down is
  // still a click, 4 across is not.
  return (
    Math.abs(to.clientX - from.clientX) > threshold ||
    Math.abs(to.clientY - from.clientY) > threshold
  )
}

function pullFrame<E extends StageElement>(
  stage: StageControl<E>,
  from: Point,
  keeps: boolean,
): Gesture {
  // Taken once, at the press. Each move selects anew from this, so an element that the frame has
  // let go drops out unless it was held before.
  const before = keeps ? stage.selected.get() : new Set<string>()
  return {
    move(at) {
      const box = boxBetween(from, at)
      stage.marquee.set(box)
      const { isCaught = () => true } = stage.options()
      const met = stage.elementsIn(box).flatMap((each) => (isCaught(each, box) ? each.id : []))
      stage.select([...before, ...met])
    },
    end: () => stage.marquee.set(undefined),
    cancel: () => stage.marquee.set(undefined),
  }
}

/** Moves the selection, pulled to what stands around the element that was taken. */
export function moveSelection<E extends StageElement>(
  stage: StageControl<E>,
  taken: E,
  from: Point,
): Gesture {
  const { isLocked, carriedBy, copiesOf } = stage.options()
  const own = stage.selection().filter((each) => !isLocked?.(each))
  const ids = new Set([...own.map(({ id }) => id), ...(carriedBy?.(own) ?? [])])
  let by = { x: 0, y: 0 }
  const end = () => {
    stage.guides.set([])
    stage.left.set([])
  }
  return {
    move(at, event) {
      // Counted from the press and not from the last move, so that snapping can't add up: taken at
      // 0, pressed at 5 and now at 25 gives 20.
      const box = { ...taken, x: taken.x + at.x - from.x, y: taken.y + at.y - from.y }
      const isFree = event.ctrlKey || event.metaKey
      const { x, y, guides } = isFree ? { ...box, guides: [] } : stage.snapped(box, ids)
      by = { x: x - taken.x, y: y - taken.y }
      stage.guides.set(guides)
      stage.live.drag(ids, by)
      const isCopied = event.altKey && copiesOf
      stage.left.set(isCopied ? [...ids].flatMap((id) => stage.element(id) ?? []) : [])
    },
    // Writes the offset of the last move, not the point of release. Alt counts as it is held now,
    // whatever it was on the way.
    end(_, event) {
      end()
      const all = [...ids].flatMap((id) => stage.element(id) ?? [])
      const copies = event.altKey && (by.x || by.y) ? copiesOf?.(all) : []
      // What is written has to stand there before the drag lets go.
      flushSync(() => stage.change(movedBy(ids, stage.element, by), copies))
    },
    cancel() {
      end()
      stage.live.clear()
    },
  }
}

/** Selects what is pressed, moves it, or pulls a frame around others. */
export function selectTool<E extends StageElement>(
  stage: StageControl<E>,
  at: Point,
  event: PointerEvent,
): Gesture {
  const hit = stage.elementAt(at)
  // Kept from before the press, as the selection may change just below and a click with Shift
  // needs the old one.
  const held = stage.selected.get()
  if (!hit) {
    if (!event.shiftKey) stage.select([])
    return pullFrame(stage, at, event.shiftKey)
  }
  const wasSelected = held.has(hit.id)
  if (!wasSelected) stage.select(event.shiftKey ? [...held, hit.id] : [hit.id])
  const { mayEdit, isLocked } = stage.options()
  const moving = mayEdit && !isLocked?.(hit) ? moveSelection(stage, hit, at) : undefined
  let isMoving = false
  return {
    move(to, now) {
      // Stays true once it is, so a drag that comes back to its start doesn't end as a click.
      isMoving ||= hasMoved(event, now)
      if (isMoving) moving?.move?.(to, now)
    },
    end(to, now) {
      if (isMoving) return moving?.end?.(to, now)
      // What wasn't selected became so at the press. What was waits for the release, or a press
      // could not drag several at once.
      if (!wasSelected) return
      if (event.shiftKey) stage.select([...held].filter((id) => id !== hit.id))
      else stage.select([hit.id])
    },
    cancel: () => moving?.cancel?.(),
  }
}
