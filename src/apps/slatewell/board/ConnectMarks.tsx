import { ConnectionPorts } from '#core/stage/ConnectionPorts.tsx'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { toBoard } from '#core/stage/view.ts'
import { nearestPort, type Port } from '#lib/shapes/connectorPath.ts'
import { useBoard } from './boardContext.ts'

const isJoined = (type: string) => !['line', 'arrow', 'pen'].includes(type)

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
  const id = ink?.kind === 'connector' ? ink.from.elementId : [...selected][0]
  const element = stage.element(id ?? hovered ?? '')
  if (!element || !isJoined(element.type) || element.is_locked) return null

  const start = (elementId: string, port: Port, press: React.PointerEvent) => {
    const box = press.currentTarget.closest('[data-stage]')!.getBoundingClientRect()
    const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      toBoard(stage.view.get(), { x: clientX - box.left, y: clientY - box.top })
    let to = pointOf(press)
    followMark(
      press,
      (event) => {
        to = pointOf(event)
        board.ink.set({ kind: 'connector', from: { elementId, port }, to })
      },
      () => {
        const wasDrawn = board.ink.get()
        board.ink.set(undefined)
        const target =
          wasDrawn && stage.elementAt(to, (each) => each.id !== elementId && isJoined(each.type))
        if (!target) return
        board.connect({
          fromElementId: elementId,
          fromPort: port,
          toElementId: target.id,
          toPort: nearestPort(target, to),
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
