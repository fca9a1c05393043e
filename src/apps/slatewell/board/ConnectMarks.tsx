/*
 * Shows the ports from which a connector can be drawn and follows the press that draws it. While
 * it is drawn, its start and its loose end stand in board.ink, so that other marks can show it. On
 * letting go the ink is cleared, and joinedAt decides whether there is an element to connect to.
 */
import { ConnectionPorts } from '#core/stage/ConnectionPorts.tsx'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { toBoard } from '#core/stage/view.ts'
import type { Point } from '#lib/shapes/box.ts'
import { endPort, type Port, portPoint } from '#lib/shapes/connectorPath.ts'
import { useBoard } from './boardContext.ts'
import type { BoardControl, ConnectorEnd } from './boardControl.ts'
import { isJoined } from './heldEnds.ts'

/** What a connector that is let go at a point would join, and on which side. */
export function joinedAt(board: BoardControl, { elementId, port }: ConnectorEnd, at: Point) {
  const { stage } = board
  const from = stage.element(elementId)
  // The starting element is passed over, so a connector cannot end where it began.
  const target = stage.elementAt(at, (each) => each.id !== elementId && isJoined(each))
  return from && target && { target, port: endPort(target, at, portPoint(from, port)) }
}

/** The ports of the selected element, or of the one under the pointer, and the connector that is drawn from there. */
export function ConnectMarks() {
  const board = useBoard()
  const { stage } = board
  const selected = useValue(stage.selected)
  const hovered = useValue(stage.hovered)
  const tool = useValue(board.tool)
  const edited = useValue(board.edited)
  const ink = useValue(board.ink)
  if (tool !== 'select' || edited || !board.lists().canEdit || selected.size > 1) return null
  // While a connector is drawn the ports stay with its start, whatever the pointer crosses.
  // Otherwise the selected element goes before the hovered one.
  const id = ink?.kind === 'connector' ? ink.from.elementId : [...selected][0]
  const element = stage.element(id ?? hovered ?? '')
  if (!element || !isJoined(element) || element.is_locked) return null

  const start = (elementId: string, port: Port, press: React.PointerEvent) => {
    const box = press.currentTarget.closest('[data-stage]')!.getBoundingClientRect()
    const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      toBoard(stage.view.get(), { x: clientX - box.left, y: clientY - box.top })
    // Kept outside the callbacks, because the last one is given no event and needs the latest
    // place.
    let to = pointOf(press)
    followMark(
      press,
      (event) => {
        to = pointOf(event)
        board.ink.set({ kind: 'connector', from: { elementId, port }, to })
      },
      () => {
        // Read before it is cleared: a press without a move has set no ink, so it connects
        // nothing.
        const wasDrawn = board.ink.get()
        board.ink.set(undefined)
        const end = wasDrawn && joinedAt(board, { elementId, port }, to)
        if (!end) return
        board.connect({
          fromElementId: elementId,
          fromPort: port,
          toElementId: end.target.id,
          toPort: end.port,
        })
      },
      () => board.ink.set(undefined),
    )
  }
  return (
    <ConnectionPorts
      stage={stage}
      element={element}
      isConnecting={ink?.kind === 'connector'}
      onPortClick={start}
    />
  )
}
