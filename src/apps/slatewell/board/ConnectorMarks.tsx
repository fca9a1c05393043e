/*
 * Puts handles, a toolbar and a label field on the selected connector. The outer component finds
 * the connector and its two elements and shows nothing unless the select tool is in hand and the
 * board can be edited. While a bend is dragged, its waypoints live as a patch on the stage, which
 * the connector layer also reads; they reach the board's records when the drag ends. The other
 * controls write to the board at once.
 */
import { ArrowLeftRight, Spline, Trash2, Type } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { usePatched, useShown } from '#core/stage/live.ts'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { useValue } from '#core/stage/value.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice, MenuSeparator } from '#core/ui/Menu.tsx'
import type { Point } from '#lib/shapes/box.ts'
import { bendOf, waypointFor } from '#lib/shapes/connectorPath.ts'
import { InlineColorSwatch } from '../colorPicker/ColorField.tsx'
import type { ConnectorView } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'
import { useBoard } from './boardContext.ts'
import { connectorWay } from './ConnectorLayer.tsx'

/** What is changed on the selected connector: its way, its ends, its colour and its label. */
export function ConnectorMarks() {
  const board = useBoard()
  const id = useValue(board.connector)
  const isSelecting = useValue(board.tool) === 'select'
  const line = board.lists().connectors.find((each) => each.id === id)
  // With no connector selected, both lookups run on an empty id; the check below then ends the
  // render because `line` is missing.
  const [from, to] = [line?.fromElementId, line?.toElementId].map((end) =>
    board.stage.element(end ?? ''),
  )
  if (!line || !from || !to || !isSelecting || !board.lists().canEdit) return null
  // The key mounts a fresh instance when another connector is selected, so nothing held by the
  // former one is carried over.
  return <OneConnector key={line.id} line={line} from={from} to={to} />
}

const arrows = [
  { value: 'none', label: 'None' },
  { value: 'filled', label: 'Arrow' },
  { value: 'open', label: 'Open arrow' },
  { value: 'diamond', label: 'Diamond' },
  { value: 'circle', label: 'Circle' },
]

function OneConnector({
  line: stored,
  from,
  to,
}: {
  line: ConnectorView
  from: BoardElement
  to: BoardElement
}) {
  const board = useBoard()
  const { live, view } = board.stage
  // `line` includes the patch of a running drag, `stored` does not. Drawing uses the first; a drag
  // builds on the second.
  const line = usePatched(live, stored)
  const { middle, start, end } = connectorWay(line, useShown(live, from), useShown(live, to))
  // The board holds a single edited id, so opening this label takes the place of whatever was
  // being edited before.
  const isLabelled = useValue(board.edited) === line.id
  const setLabelled = (isWritten: boolean) => board.edited.set(isWritten ? line.id : undefined)
  const change = (next: Partial<ConnectorView>) => board.changeConnector(line.id, next)
  // Dividing a length by 1px gives the plain number that `scale` needs: with `--px` at 0.5px the
  // marks are drawn at half size.
  const small = { scale: 'calc(var(--px) / 1px)' }

  // The start comes first, so waypoint i is `points[i + 1]` and its neighbours are `points[i]` and
  // `points[i + 2]`.
  const points = [start, ...line.waypoints, end]
  const isStraight = line.style === 'straight'
  // A straight connector passes through its waypoints, so the handle stands on the stored point.
  // In the other styles the handle's place is worked out from the waypoint and its neighbours, and
  // `waypointFor` turns a dragged place back into a waypoint.
  const shownBend = (point: Point, i: number) =>
    isStraight ? point : bendOf(point, points[i]!, points[i + 2]!)

  /** Pulls the connector through a place; there it stays bent. */
  const bend = (at: number, isNew: boolean) => (press: React.PointerEvent) => {
    const { zoom } = view.get()
    // The drag starts from where the handle is seen, not from the stored waypoint, so that the
    // handle does not jump at the first move.
    const held = isNew ? middle : shownBend(line.waypoints[at]!, at)
    // A new bend has no entry in `points` yet: with `[start, end]` its neighbours are 0 and 1. For
    // an existing bend 1 of 2 they are 1 and 3, the first waypoint and the end.
    const [before, after] = [points[at]!, points[at + (isNew ? 1 : 2)]!]
    // Stays undefined until the first move, so a press without a move writes nothing; the
    // double-click relies on this.
    let waypoints: readonly Point[] | undefined
    followMark(
      press,
      (event) => {
        // Pointer distances are in screen pixels and are divided by the zoom: 30 pixels at zoom 2
        // move the bend by 15.
        const place = {
          x: held.x + (event.clientX - press.clientX) / zoom,
          y: held.y + (event.clientY - press.clientY) / zoom,
        }
        const waypoint = isStraight ? place : waypointFor(place, before, after)
        // Starts from the stored list at every move. Built on the patched list, a new bend would
        // be inserted again with each pointer event.
        waypoints = stored.waypoints.toSpliced(at, isNew ? 0 : 1, waypoint)
        live.patch(new Map([[line.id, { waypoints }]]))
      },
      () => {
        // The change is handed over before the patch is cleared; the other way round, the line
        // could fall back to its old way in between.
        if (waypoints) change({ waypoints })
        live.clear()
      },
      live.clear,
    )
  }
  const handle =
    'pointer-events-auto absolute size-3 cursor-grab rounded-full border-[1.5px] border-primary'
  // A style other than straight or curved appears in the menu as right angles, while the stored
  // value stays until a choice is made. The menu works with strings, so the stroke width is turned
  // into text and back.
  return (
    <>
      {line.waypoints.map(shownBend).map((point, i) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a bend is its place
          key={i}
          type="button"
          aria-label={`Bend ${i + 1}`}
          title="Drag to move, double-click to remove"
          className={`${handle} bg-background`}
          style={{ ...small, left: point.x, top: point.y, translate: '-50% -50%' }}
          onPointerDown={bend(i, false)}
          onDoubleClick={() => change({ waypoints: line.waypoints.toSpliced(i, 1) })}
        />
      ))}
      {line.waypoints.length === 0 && (
        <button
          type="button"
          aria-label="Bend the connector"
          title="Drag to bend, double-click to write on it"
          className={`${handle} bg-primary/30`}
          style={{ ...small, left: middle.x, top: middle.y, translate: '-50% -50%' }}
          onPointerDown={bend(0, true)}
          // It stands where people press twice on the line.
          onDoubleClick={() => setLabelled(true)}
        />
      )}
      {isLabelled && (
        <InlineLabelEditor
          x={middle.x}
          y={middle.y}
          value={line.label}
          onCommit={(label) => {
            setLabelled(false)
            // An unchanged text causes no write. A changed one also turns `showLabel` on, since
            // the drawing needs both; an emptied label is stored but draws nothing.
            if (label !== line.label) change({ label, showLabel: true })
          }}
          onCancel={() => setLabelled(false)}
        />
      )}
      <div
        role="toolbar"
        aria-label="Connector"
        data-stage-own
        className="quick-actions pointer-events-auto absolute z-20 flex items-center gap-0.5 rounded-xl border bg-popover p-1 shadow-popover"
        style={{
          ...small,
          left: middle.x,
          top: middle.y,
          translate: '-50% calc(-50% - 44 * var(--px))',
        }}
      >
        <span className="grid size-7 place-items-center">
          <InlineColorSwatch
            ariaLabel="Colour of the connector"
            value={line.color}
            onChange={(color) => change({ color })}
          />
        </span>
        <DropdownMenu trigger={<IconButton icon={Spline} label="Way" size="icon-sm" />}>
          <MenuChoice
            value={['straight', 'curved'].includes(line.style) ? line.style : 'elbow'}
            onValueChange={(style) => change({ style })}
            options={[
              { value: 'curved', label: 'Curved' },
              { value: 'straight', label: 'Straight' },
              { value: 'elbow', label: 'Right angles' },
            ]}
          />
          <MenuSeparator />
          <MenuChoice
            value={String(line.strokeWidth)}
            onValueChange={(width) => change({ strokeWidth: Number(width) })}
            options={['1', '2', '4', '6'].map((value) => ({ value, label: `${value} wide` }))}
          />
        </DropdownMenu>
        <DropdownMenu trigger={<IconButton icon={ArrowLeftRight} label="Ends" size="icon-sm" />}>
          <MenuChoice
            label="Start"
            value={line.startArrow}
            onValueChange={(startArrow) => change({ startArrow })}
            options={arrows}
          />
          <MenuSeparator />
          <MenuChoice
            label="End"
            value={line.endArrow}
            onValueChange={(endArrow) => change({ endArrow })}
            options={arrows}
          />
        </DropdownMenu>
        <IconButton icon={Type} label="Label" size="icon-sm" onClick={() => setLabelled(true)} />
        <IconButton
          icon={Trash2}
          label="Delete connector"
          size="icon-sm"
          className="text-destructive"
          onClick={() => board.removeConnector(line.id)}
        />
      </div>
    </>
  )
}

interface InlineLabelEditorProps extends Point {
  value: string
  onCommit: (text: string) => void
  onCancel: () => void
}

/** A short label, written where it stands. */
function InlineLabelEditor({ x, y, value, onCommit, onCancel }: InlineLabelEditorProps) {
  const field = useRef<HTMLInputElement>(null)
  // Set by the first ending and never reset. Enter and Escape close the field, and its removal may
  // also blur it; without this flag Enter could commit twice and Escape could still commit.
  const isDone = useRef(false)
  // Selects the old text once after mounting, so that typing replaces it.
  useEffect(() => field.current?.select(), [])
  const end = (act: () => void) => {
    if (isDone.current) return
    isDone.current = true
    act()
  }
  // 60 and 14 are half of the field's width and height at the usual root size, so it is centred on
  // the point: x 200 gives left 140. It scales about its own centre and stays there.
  return (
    <input
      ref={field}
      data-stage-own
      aria-label="Label"
      defaultValue={value}
      className="pointer-events-auto absolute h-7 w-30 rounded border border-primary bg-popover px-1 text-center text-2xs outline-none"
      style={{ left: x - 60, top: y - 14, scale: 'calc(var(--px) / 1px)' }}
      onBlur={({ target }) => end(() => onCommit(target.value))}
      onKeyDown={(event) => {
        // Keeps typed keys from handlers further up, which could take them as commands.
        event.stopPropagation()
        const text = event.currentTarget.value
        if (event.key === 'Enter') end(() => onCommit(text))
        if (event.key === 'Escape') end(onCancel)
      }}
    />
  )
}
