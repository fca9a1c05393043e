import { hasMoved } from '#core/stage/selectTool.ts'
import type { Gesture, Tool } from '#core/stage/stage.ts'
import { boxBetween, grown, holds, middleOf, type Point } from '#lib/shapes/box.ts'
import { pointInPolygon, recognizeShape } from '#lib/shapes/recognizeShape.ts'
import { type StrokePoint, simplifyStroke } from '#lib/shapes/strokes.ts'
import { kinds } from '../elements/kinds.ts'
import type { BoardElement } from '../records/elements.ts'
import { type BoardControl, type NewElement, newOfKind } from './boardControl.ts'
import { type ArrowEnd, arrowEnds, withHolds } from './heldEnds.ts'

/** What the pen draws with, as people have set it. */
export interface PenLook {
  color: string
  width: number
  /** Clean shapes in place of those that are drawn by hand. */
  isTidy: boolean
}

/** The end of a line in steps of 15 degrees. */
export function straightened(from: Point, to: Point): Point {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  if (!length) return to
  const step = Math.PI / 12
  const angle = Math.round(Math.atan2(to.y - from.y, to.x - from.x) / step) * step
  return { x: from.x + length * Math.cos(angle), y: from.y + length * Math.sin(angle) }
}

/** A line between two points as an element. */
export function lineElement(
  type: string,
  { x: x1, y: y1 }: Point,
  { x: x2, y: y2 }: Point,
): NewElement {
  const [x, y] = [Math.min(x1, x2), Math.min(y1, y2)]
  return {
    type,
    x,
    y,
    width: Math.max(Math.abs(x2 - x1), 1),
    height: Math.max(Math.abs(y2 - y1), 1),
    style: { ...kinds.get(type)!.style },
    content: {
      points: [
        [x1 - x, y1 - y],
        [x2 - x, y2 - y],
      ],
    },
  }
}

const shortestLine = 6

function drawLine(board: BoardControl, from: Point): Gesture {
  let end = from
  return {
    move(at, event) {
      end = event.shiftKey ? straightened(from, at) : at
      board.ink.set({ kind: 'line', from, to: end, isArrow: false })
    },
    end() {
      board.ink.set(undefined)
      if (Math.hypot(end.x - from.x, end.y - from.y) < shortestLine) return
      board.stage.select(board.create([lineElement('line', from, end)]))
      board.letGoOfTool()
    },
    cancel: () => board.ink.set(undefined),
  }
}

/**
 * Draws an arrow. From one element to another it is a connector; an end on empty ground stays where it was put, and so
 * does any other while Ctrl or ⌘ is held.
 */
function drawArrow(board: BoardControl, from: Point): Gesture {
  const { view } = board.stage
  let ends: readonly [ArrowEnd, ArrowEnd] = [{ at: from }, { at: from }]
  return {
    move(at, event) {
      const elements = event.ctrlKey || event.metaKey ? [] : board.lists().elements
      ends = arrowEnds(elements, from, at, view.get().zoom)
      const [start, end] = ends
      if (event.shiftKey && !end.hold) ends = [start, { at: straightened(start.at, at) }]
      board.ink.set({ kind: 'arrow', ends })
    },
    end() {
      board.ink.set(undefined)
      const [start, end] = ends
      if (start.hold && end.hold) {
        const id = crypto.randomUUID()
        board.stage.select([])
        board.connect({
          id,
          fromElementId: start.hold.elementId,
          fromPort: start.hold.port,
          toElementId: end.hold.elementId,
          toPort: end.hold.port,
        })
        board.connector.set(id)
      } else if (Math.hypot(end.at.x - start.at.x, end.at.y - start.at.y) < shortestLine) return
      else {
        const line = lineElement('arrow', start.at, end.at)
        const content = { ...line.content, ...withHolds([start.hold, end.hold]) }
        board.stage.select(board.create([{ ...line, content }]))
      }
      board.letGoOfTool()
    },
    cancel: () => board.ink.set(undefined),
  }
}

/** A frame is drawn around things, and would hide them. */
function belowItsContents(board: BoardControl, frame: NewElement): NewElement {
  const { elements } = board.lists()
  const first = elements.findIndex((each) => holds(frame, middleOf(each)))
  if (first < 0) return frame
  const above = elements[first]!.z_index
  const below = elements[first - 1]?.z_index ?? above - 2
  return { ...frame, z_index: (above + below) / 2 }
}

/** Draws an element of a kind: as large as it is pulled, or of its usual size at a click. */
function drawBox(board: BoardControl, type: string, from: Point, press: PointerEvent): Gesture {
  let isPulled = false
  const kind = kinds.get(type)!
  return {
    move(at, event) {
      isPulled ||= hasMoved(press, event)
      if (!isPulled) return
      const side = Math.max(Math.abs(at.x - from.x), Math.abs(at.y - from.y))
      const even = {
        x: from.x + side * Math.sign(at.x - from.x),
        y: from.y + side * Math.sign(at.y - from.y),
      }
      board.ink.set({ kind: 'box', type, ...boxBetween(from, event.shiftKey ? even : at) })
    },
    end() {
      const ink = board.ink.get()
      board.ink.set(undefined)
      const isLarge = ink?.kind === 'box' && ink.width >= 10 && ink.height >= 10
      const { x, y, width, height } = isLarge
        ? ink
        : { ...from, width: kind.width, height: kind.height }
      const box = isLarge ? { x, y, width, height } : {}
      const element = newOfKind(type, from, box)
      const [id] = board.create([type === 'frame' ? belowItsContents(board, element) : element])
      board.stage.select([id!])
      if (kind.isWritten && type !== 'table') board.edited.set(id)
      board.letGoOfTool()
    },
    cancel: () => board.ink.set(undefined),
  }
}

/** A stroke as an element, in a box of its own. */
export function strokeElement(
  points: readonly StrokePoint[],
  style: BoardElement['style'],
): NewElement {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  const round = (value: number) => Math.round(value * 10) / 10
  return {
    type: 'pen',
    x,
    y,
    width: Math.max(1, Math.max(...xs) - x),
    height: Math.max(1, Math.max(...ys) - y),
    style,
    content: { points: points.map(([px, py]) => [round(px - x), round(py - y)]) },
  }
}

function drawStroke(board: BoardControl, look: PenLook, isMarker: boolean, from: Point): Gesture {
  const points: StrokePoint[] = [[from.x, from.y]]
  const { zoom } = board.stage.view.get()
  const width = isMarker ? look.width * 5 : look.width
  const opacity = isMarker ? 0.4 : 1
  return {
    move({ x, y }) {
      points.push([x, y])
      board.ink.set({ kind: 'stroke', points: [...points], color: look.color, width, opacity })
    },
    end() {
      board.ink.set(undefined)
      const style = { stroke: look.color, strokeWidth: width, ...(isMarker && { opacity }) }
      const shape = look.isTidy && !isMarker ? recognizeShape(points) : undefined
      if (shape) {
        const { type, startPoint, endPoint, x, y, width: wide, height: high } = shape
        const clean =
          startPoint && endPoint
            ? lineElement(
                'line',
                { x: startPoint[0], y: startPoint[1] },
                { x: endPoint[0], y: endPoint[1] },
              )
            : { type, x, y, width: wide, height: high, content: { text: '' } }
        board.create([
          { ...clean, style: { stroke: look.color, strokeWidth: width, fill: 'transparent' } },
        ])
        return
      }
      // A dot is a stroke, too.
      const all = points.length > 1 ? points : [...points, [from.x + 0.1, from.y] as const]
      board.create([strokeElement(simplifyStroke(all, 0.7 / zoom), style)])
    },
    cancel: () => board.ink.set(undefined),
  }
}

const eraserReach = 10

function erase(board: BoardControl, at: Point): Gesture {
  const sweep = ({ x, y }: Point) => {
    const { elements } = board.lists()
    // The topmost: a frame lies below the notes in it.
    const hit = elements.findLast(
      (each) =>
        !each.is_locked &&
        // Whoever wipes something off a frame keeps the frame.
        (each.type === 'frame'
          ? board.stage.options().isHit!(each, { x, y }, 4)
          : holds(grown(each, eraserReach), { x, y })),
    )
    if (hit) board.erase([hit.id])
  }
  sweep(at)
  return { move: sweep }
}

/** Selects whatever has its middle within a line that closes itself. */
function lasso(board: BoardControl, from: Point): Gesture {
  const points: StrokePoint[] = [[from.x, from.y]]
  return {
    move({ x, y }) {
      points.push([x, y])
      board.ink.set({ kind: 'lasso', points: [...points] })
    },
    end() {
      board.ink.set(undefined)
      const inside = board.lists().elements.filter((element) => {
        const { x, y } = middleOf(element)
        return pointInPolygon(x, y, points)
      })
      board.stage.select(inside.map(({ id }) => id))
      board.letGoOfTool()
    },
    cancel: () => board.ink.set(undefined),
  }
}

export interface ToolMeans {
  pen: () => PenLook
  /** Asks for the address of a page to show. */
  askForEmbed: (at: Point) => void
  /** Takes the style of what is pressed. */
  pickStyle: (element: BoardElement | undefined) => void
}

/** What a press does with a tool in hand; nothing for selecting, which is the stage's own. */
export function toolFor(board: BoardControl, id: string, means: ToolMeans): Tool | undefined {
  if (id === 'select') return undefined
  if (id === 'eyedropper') {
    return (at) => {
      means.pickStyle(board.stage.elementAt(at))
      return undefined
    }
  }
  if (!board.lists().canEdit) return undefined
  if (id === 'line') return (at) => drawLine(board, at)
  if (id === 'arrow') return (at) => drawArrow(board, at)
  if (id === 'pen' || id === 'marker')
    return (at) => drawStroke(board, means.pen(), id === 'marker', at)
  if (id === 'eraser') return (at) => erase(board, at)
  if (id === 'lasso') return (at) => lasso(board, at)
  if (id === 'embed') {
    return (at) => {
      means.askForEmbed(at)
      return undefined
    }
  }
  return kinds.has(id) ? (at, event) => drawBox(board, id, at, event) : undefined
}
