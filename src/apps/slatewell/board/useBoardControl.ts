/*
 * Ties the stored elements and connectors of a board to the stage on which they are handled.
 * `useBoardControl` reads both lists, bundles them with their change functions, and gives the
 * stage its rules for hitting, grouping, carrying, copying and opening. Stage and control need
 * each other: the stage is made first and reaches the control through a ref that is filled just
 * after. The control is opened once and reads the current lists through `latest`. The functions
 * above the hook are plain geometry without state.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useKeptList } from '#core/live/useKeptList.ts'
import { type StageView, useStageView } from '#core/stage/stageView.ts'
import { useStage } from '#core/stage/useStage.ts'
import { type Box, grown, holds, isWithin, middleOf, type Point, turned } from '#lib/shapes/box.ts'
import { distanceToStroke } from '#lib/shapes/strokes.ts'
import { kinds } from '../elements/kinds.ts'
import { pointsOf } from '../elements/LineElement.tsx'
import { useSlatewell } from '../parts/useSlatewell.ts'
import { type Board, useBoards } from '../records/boards.ts'
import { keptConnectors, toConnectorView } from '../records/connectors.ts'
import { type BoardElement, keptElements } from '../records/elements.ts'
import { type BoardControl, type BoardLists, newRow, openBoardControl } from './boardControl.ts'
import { type ToolMeans, toolFor } from './drawingTools.ts'
import { withHeldEnds } from './heldEnds.ts'
import { copiesOf } from './selectionCommands.ts'

const hasPoints = (type: string) => type === 'line' || type === 'arrow'
const isLine = (type: string) => hasPoints(type) || type === 'pen'

/** A frame is taken by its edge and its title, so that what lies in it can be reached. */
export function isHit(element: BoardElement, at: Point, reach: number): boolean {
  if (!element.is_visible) return false
  const { type, x, y, width, rotation } = element
  if (isLine(type)) {
    // A quick test against the box spares the distance to each stroke for most points. Its margin
    // is wider than the one below, so it does not cut off a near hit.
    if (!isWithin(element, at, reach + 8)) return false
    // The points are stored unturned and relative to the top left corner. So the pointer is turned
    // back about the middle of the element, and then x and y are taken off.
    const own = turned(at, middleOf(element), -rotation)
    return distanceToStroke([own.x - x, own.y - y], pointsOf(element)) <= reach + 4
  }
  if (type !== 'frame') return isWithin(element, at)
  // It is as high on screen from afar.
  const height = Math.max(24, 4 * reach)
  // With a reach of 4 the title is 24 high, with a reach of 10 it is 40. The edge counts as the
  // frame without an inner box, which is the frame grown by -12 or -24 in these cases.
  const title = { x, y: y - height, width, height }
  return (
    holds(title, at) || (isWithin(element, at, reach) && !holds(grown(element, -2 * reach - 4), at))
  )
}

/** Everything that has its middle in a frame goes with it. */
export function carriedBy(
  elements: readonly BoardElement[],
  moved: readonly BoardElement[],
): string[] {
  const frames = moved.filter(({ type }) => type === 'frame')
  if (!frames.length) return []
  // Leaves the moved frames out of the result, since the middle of a frame lies within itself.
  const ids = new Set(frames.map(({ id }) => id))
  return elements.flatMap((element) =>
    !ids.has(element.id) &&
    !element.is_locked &&
    frames.some((frame) => isWithin(frame, middleOf(element)))
      ? element.id
      : [],
  )
}

/** The points of a line go with its box. */
export function resized(element: BoardElement, { width, height }: Box): Partial<BoardElement> {
  if (!isLine(element.type) || !Array.isArray(element.content.points)) return {}
  // A box that goes from 100 by 50 to 200 by 50 gives the factors 2 and 1, so the point [10, 20]
  // becomes [20, 20].
  const [sx, sy] = [width / element.width, height / element.height]
  const points = pointsOf(element).map(([x, y]) => [x * sx, y * sy])
  return { content: { ...element.content, points } }
}

/** Opens a board: its lists, its stage, and everything that is done there. */
export function useBoardControl(board: Board, means: ToolMeans) {
  const { userId, canEdit: mayDraw } = useSlatewell()
  const { updateBoard } = useBoards()
  const elements = useKeptList(keptElements, board.id)
  const connectors = useKeptList(keptConnectors, board.id)
  const lines = useMemo(() => connectors.rows.map(toConnectorView), [connectors.rows])
  // A deleted board can still be looked at, but not changed, whatever the member may do elsewhere.
  const canEdit = mayDraw && !board.deleted_at
  const lists: BoardLists = {
    board,
    elements: elements.rows,
    connectors: lines,
    canEdit,
    userId,
    changeElements: (change, options) =>
      elements.change(withHeldEnds(change, elements.rows), options),
    changeConnectors: connectors.change,
    changeBoard: (change) => updateBoard(board.id, change),
  }
  const latest = useRef({ lists, means })
  latest.current = { lists, means }
  const control = useRef<BoardControl>(undefined)
  const view: StageView = useStageView()
  const stage = useStage<BoardElement>(view, {
    elements: elements.rows,
    mayEdit: canEdit,
    onChange: (change) => lists.changeElements(change),
    isLocked: ({ is_locked }) => is_locked,
    isHit,
    // Or it could not be pulled around the notes within a frame.
    isCaught: (element, box) =>
      element.is_visible &&
      (element.type !== 'frame' ||
        (holds(box, element) &&
          holds(box, { x: element.x + element.width, y: element.y + element.height }))),
    groupOf: ({ group_id }) =>
      group_id ? elements.rows.flatMap((each) => (each.group_id === group_id ? each.id : [])) : [],
    carriedBy: (moved) => carriedBy(elements.rows, moved),
    copiesOf: (some) => {
      const z = control.current!.nextZ()
      // Sorted so that the copies are made in the order of the elements, not in that of the
      // selection. `toSorted` leaves the given list as it is.
      const inOrder = some.toSorted(keptElements.order)
      return copiesOf(control.current!, inOrder, { x: 0, y: 0 }).elements.map((each) =>
        newRow(lists, each, z),
      )
    },
    // Shift reverses the habit of the kind: one that keeps its aspect is freed by Shift, and any
    // other is held to it.
    keepsAspect: ({ type }, event) => event.shiftKey !== Boolean(kinds.get(type)?.keepsAspect),
    resized,
    // A getter, because the control does not exist yet when this object is first built, and
    // because the tool changes between renders.
    get tool() {
      const { current } = control
      return current && toolFor(current, current.tool.get(), latest.current.means)
    },
    onOpen({ id, type, is_locked }) {
      const isOpened = kinds.get(type)?.isWritten || hasPoints(type)
      if (canEdit && !is_locked && isOpened) {
        stage.select([id])
        control.current!.edited.set(id)
      }
    },
  })
  // The initialiser runs once per mount, so the tool in hand and the element being edited outlast
  // a render.
  const [opened] = useState(() => openBoardControl(stage, () => latest.current.lists))
  control.current = opened

  // What lies on the board is in view from the start; on an empty one nothing moves when the first note comes.
  const isShown = useRef(false)
  const isRead = Boolean(elements.query.data)
  useEffect(() => {
    const show = () => {
      // The view can be fitted only when the elements are read and the stage has a width. Either
      // may come last, hence the effect's dependency and the subscription to the size.
      if (!isRead || isShown.current || !view.size.get().width) return
      isShown.current = true
      const { elements: all } = latest.current.lists
      if (all.length) view.fit(all, { most: 1, duration: 0 })
    }
    // Called at once too, since the size may already be known and not change again.
    show()
    return view.size.subscribe(show)
  }, [isRead, view])
  return { board: opened, elements, connectors, lists }
}
