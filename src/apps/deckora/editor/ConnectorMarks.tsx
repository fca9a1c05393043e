/*
 * Draws the connectors between elements of a slide and the dots from which new ones are pulled.
 * ConnectorLayer finds the elements at both ends of each connector, also inside groups, and Line
 * draws the way between them from their live positions. ConnectorAnchorDots picks the one element
 * that shows dots, follows the pointer from a pressed dot, and adds a connector to the deck if it
 * is released over another element. A connector refers to its ends by id, so it follows them
 * without being changed itself.
 */
import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { useShown } from '#core/stage/live.ts'
import { followMark, Outline } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { toBoard } from '#core/stage/view.ts'
import { readNumber, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { nearestPort, type Port, pushed } from '#lib/shapes/connectorPath.ts'
import {
  anchorPoint,
  ConnectorLine,
  connectorAnchors,
  connectorLayerClass,
  connectorWay,
} from '../elements/connectors.tsx'
import { type SlideElement, standingById } from '../model/slide.ts'
import { useDeck } from './deckControl.ts'

/** Elements of these types can be joined from a dot at their edge. */
const joined = new Set(['shape', 'image', 'icon'])

/** What stands on the slide, and the element at which a connector holds on to it: itself, or one in a group. */
type Held = readonly [outer: SlideElement, id: string]

/**
 * Draws one connector. The callers give the stored elements; the live ones are looked up in here,
 * so a movement can redraw the lines concerned without the whole layer.
 */
function Line({
  connector,
  source,
  target,
  isSelected,
}: {
  connector: SlideElement
  source: Held
  target: Held
  isSelected: boolean
}) {
  const { live } = useDeck().stage
  // The live state is asked for the outer element, and the one that holds the connector is then
  // found within it. That way a line to a member of a group follows when the group is moved. The
  // assertion relies on the live element still containing the id that ConnectorLayer found in the
  // stored one.
  const from = standingById([useShown(live, source[0])]).get(source[1])!
  const to = standingById([useShown(live, target[0])]).get(target[1])!
  const { start, end, d } = connectorWay(useShown(live, connector), from, to)
  // The dashed mark of a selected connector is 3 wider than its line: a stroke width of 4 gives 7,
  // and without a readable width the default of 2 gives 5.
  return (
    <g>
      <ConnectorLine connector={useShown(live, connector)} d={d} />
      {isSelected && (
        <>
          <path
            d={d}
            fill="none"
            className="stroke-primary"
            strokeWidth={readNumber(connector.style.strokeWidth, 2) + 3}
            strokeDasharray="4 3"
            opacity={0.5}
          />
          {[start, end].map(({ x, y }) => (
            <circle
              key={`${x} ${y}`}
              cx={x}
              cy={y}
              r={5}
              className="fill-primary stroke-background"
              strokeWidth={2}
            />
          ))}
        </>
      )}
    </g>
  )
}

/** The connectors of the slide. They follow their elements while these are moved. */
export function ConnectorLayer({ elements }: { elements: readonly SlideElement[] }) {
  const { stage } = useDeck()
  const selected = useValue(stage.selected)
  const connectors = elements.filter(({ type }) => type === 'connector')
  // No hook may be added below this return, as the number of hooks called must not depend on
  // whether there are connectors.
  if (!connectors.length) return null
  // Maps the id of each standing element to the outer one it belongs to. For a group with members
  // a and b, both ids lead to the same group; an element outside any group leads to itself.
  const held = new Map<string, Held>()
  for (const outer of elements) {
    for (const id of standingById([outer]).keys()) held.set(id, [outer, id])
  }
  return (
    <svg aria-hidden width={1920} height={1080} className={connectorLayerClass}>
      {connectors.map((connector) => {
        const source = held.get(readText(connector.content.sourceId, ''))
        const target = held.get(readText(connector.content.targetId, ''))
        // A connector is left out of the drawing if either end isn't found, for instance after the
        // element there was deleted. It stays in the slide's elements all the same.
        return source && target ? (
          <Line
            key={connector.id}
            {...{ connector, source, target }}
            isSelected={selected.has(connector.id)}
          />
        ) : null
      })}
    </svg>
  )
}

/**
 * Exists from the first move after a press until release or cancellation. The current point is in
 * board coordinates, like the anchor points it is drawn with, not in pixels of the window.
 */
interface ConnectorDragState {
  sourceId: string
  sourceAnchor: Port
  currentX: number
  currentY: number
}

interface AnchorDotProps {
  element: SlideElement
  anchor: Port
  onPress: (event: React.PointerEvent) => void
}

/** It goes with its element, and is pressed a little beside it, too. */
function AnchorDot({ element, anchor, onPress }: AnchorDotProps) {
  // Taken from the live element, so the dots keep up while it is being moved.
  const { x, y } = anchorPoint(useShown(useDeck().stage.live, element), anchor)
  // Beside the handles that resize and the knob that turns, which stand on the same sides.
  const beside = pushed({ x: 0, y: 0 }, anchor, anchor === 'top' ? 44 : 20)
  // Offset and size both follow --px. If that is 2px, a distance of 20 becomes 40px and the dot is
  // drawn twice as large. CSS applies translate outside of scale, so the offset isn't enlarged a
  // second time.
  return (
    <span
      aria-hidden
      onPointerDown={onPress}
      className="group pointer-events-auto absolute grid size-5 cursor-crosshair place-items-center"
      style={{
        left: x,
        top: y,
        translate: `calc(-50% + ${beside.x} * var(--px)) calc(-50% + ${beside.y} * var(--px))`,
        scale: 'calc(var(--px) / 1px)',
      }}
    >
      <span className="size-2.5 rounded-full border-2 border-background bg-primary opacity-60 transition-opacity group-hover:opacity-100" />
    </span>
  )
}

/** The dots from which a new connector is pulled, and its line on the way. */
export function ConnectorAnchorDots() {
  const deck = useDeck()
  const { stage } = deck
  const hovered = useValue(stage.hovered)
  const selected = useValue(stage.selected)
  const group = useValue(deck.group)
  const [drag, setDrag] = useState<ConnectorDragState>()
  // The element hovered last, kept for a while after the pointer has left it.
  const [lastId, setLastId] = useState<string>()
  // On its way to a dot the pointer leaves the element.
  useEffect(() => {
    if (hovered) return setLastId(hovered)
    // The dots stay for 600 ms after leaving, which is the time to reach one. The cleanup stops
    // the timer if an element is hovered again before that, so its dots don't vanish.
    const timer = setTimeout(() => setLastId(undefined), 600)
    return () => clearTimeout(timer)
  }, [hovered])
  const [one, ...others] = selected
  // The source of a running drag comes first, or the dots would jump to whatever the pointer
  // passes. Then comes a single selected element, then the hovered one. With two or more selected,
  // neither selection nor hovering counts.
  const element = stage.element(drag?.sourceId ?? (others.length ? '' : (one ?? lastId ?? '')))
  // The early returns stand after all hooks of this component, whose order must be the same in
  // each render.
  if (!element || group || !joined.has(element.type) || !deck.lists().canEdit) return null
  if (stage.options().tool || deck.edited.get()) return null

  // Leaves out the source, so an element can't be joined to itself, and connectors, so none can
  // end at another one.
  const targetAt = (at: Point) =>
    stage.elementAt(at, ({ id, type }) => id !== element.id && type !== 'connector')
  const press = (anchor: Port) => (event: React.PointerEvent) => {
    // Measured once per press, to turn window coordinates into those of the stage. With its left
    // edge at 100, a pointer at 340 is at 240 before toBoard applies the view, which is read
    // afresh for every move.
    const box = event.currentTarget.closest('[data-stage]')!.getBoundingClientRect()
    const pointOf = ({ clientX, clientY }: PointerEvent) =>
      toBoard(stage.view.get(), { x: clientX - box.left, y: clientY - box.top })
    // Kept in a variable beside the state, because the callback for the release belongs to the
    // render of the press and would see the drag state of that time.
    let at = anchorPoint(element, anchor)
    followMark(
      event,
      (move) => {
        at = pointOf(move)
        setDrag({ sourceId: element.id, sourceAnchor: anchor, currentX: at.x, currentY: at.y })
      },
      () => {
        // Cleared before the target is checked, so the preview goes away also when the release
        // hits nothing.
        setDrag(undefined)
        const target = targetAt(at)
        if (!target) return
        // React finishes rendering the state updates made in here before flushSync returns. The
        // new connector names both elements by id; it leaves the source at the pressed dot and
        // meets the target at the port nearest to the release point.
        flushSync(() =>
          deck.add([
            {
              type: 'connector',
              x: 0,
              y: 0,
              width: 1,
              height: 1,
              rotation: 0,
              locked: false,
              content: {
                sourceId: element.id,
                targetId: target.id,
                sourceAnchor: anchor,
                targetAnchor: nearestPort(target, at),
                lineType: 'straight',
              },
              style: { strokeColor: '#64748b', strokeWidth: 4, endArrow: 'arrow' },
            },
          ]),
        )
      },
      () => setDrag(undefined),
    )
  }
  // The preview starts at the pressed anchor. Its target comes from the same targetAt as the
  // release, so the outlined element is the one that would be joined.
  const from = drag && anchorPoint(element, drag.sourceAnchor)
  // It is seen where the connector will hold.
  const target = drag && targetAt({ x: drag.currentX, y: drag.currentY })
  // The svg of the preview is one pixel in size with visible overflow, so its line can be drawn in
  // board coordinates in any direction without giving it a size.
  return (
    <>
      {target && <Outline stage={stage} element={target} />}
      {connectorAnchors.map((anchor) => (
        <AnchorDot key={anchor} element={element} anchor={anchor} onPress={press(anchor)} />
      ))}
      {drag && from && (
        <svg aria-hidden className="absolute size-px overflow-visible">
          <line
            x1={from.x}
            y1={from.y}
            x2={drag.currentX}
            y2={drag.currentY}
            className="stroke-primary"
            strokeWidth={2}
            strokeDasharray="6 4"
            opacity={0.7}
          />
          <circle cx={from.x} cy={from.y} r={5} className="fill-primary" />
          <circle
            cx={drag.currentX}
            cy={drag.currentY}
            r={5}
            className="fill-primary"
            opacity={0.5}
          />
        </svg>
      )}
    </>
  )
}
