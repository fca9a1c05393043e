/*
 * Draws a workflow in an area that can be moved and zoomed, and turns pointer and wheel input into
 * changes. Positions are stored in drawing units, and `view` maps them to the screen as position *
 * zoom + offset. A press starts a `drag`, moves only update that local state, and the release
 * hands the result to the editor, so the stored workflow stays as it is while something is held.
 * The callbacks for the cards keep their identity and read current values from the `latest` ref.
 */
import { Maximize, Minus, Plus } from 'lucide-react'
import {
  type PointerEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { clamp } from '#lib/number.ts'
import { computeExecutionOrder } from '../model/graph.ts'
import { getNodeType } from '../model/nodeCatalogue.ts'
import { heightOf, nodeWidth, type Point, type RunnelWorkflow } from '../model/workflow.ts'
import type { Simulation } from '../simulation/useWorkflowSimulation.ts'
import { GroupFrame } from './GroupFrame.tsx'
import { NodeCard } from './NodeCard.tsx'
import { StickyNoteCard } from './StickyNoteCard.tsx'
import type { WorkflowEditorState } from './useWorkflowEditor.ts'
import { WorkflowEdge } from './WorkflowEdge.tsx'
import { WorkflowMinimap } from './WorkflowMinimap.tsx'

/**
 * The offset x and y is in screen pixels from the corner of the area, not in drawing units. A node
 * at x 100 with offset 50 and zoom 2 appears at 100 * 2 + 50 = 250.
 */
interface View extends Point {
  zoom: number
}

interface Drag {
  /**
   * 'view' moves the background, and 'choice' draws a selection frame.
   */
  kind: 'nodes' | 'note' | 'view' | 'choice'
  /**
   * What is being held; empty for 'view' and 'choice'.
   */
  ids: ReadonlySet<string>
  /**
   * Where the press happened, in drawing units.
   */
  start: Point
  /**
   * The whole distance since the press, in drawing units. It stays zero for 'view', which changes
   * the offset directly.
   */
  by: Point
}

interface WorkflowCanvasProps {
  workflow: RunnelWorkflow
  editor: WorkflowEditorState
  simulation: Simulation
  animateConnections: boolean
  /** What people look for. */
  search: string
  onLabelConnection: (id: string) => void
  onRenameGroup: (id: string) => void
}

const simColors = {
  running: 'var(--primary)',
  success: 'var(--success)',
  failed: 'var(--destructive)',
}
/**
 * Shared by cleared selections and by drags that hold no item. It must never be changed in place.
 */
const nothing: ReadonlySet<string> = new Set()

/** The drawing: it moves with the background, grows with the wheel, and Shift chooses several. */
export function WorkflowCanvas({
  workflow,
  editor,
  simulation,
  animateConnections,
  search,
  onLabelConnection,
  onRenameGroup,
}: WorkflowCanvasProps) {
  const { selected, setSelected, connectingFrom, setConnectingFrom, connect } = editor
  const { simNodeStates, simRunning, breakpoints } = simulation
  const [view, setView] = useState<View>({ x: 0, y: 0, zoom: 1 })
  const [drag, setDrag] = useState<Drag>()
  const area = useRef<HTMLDivElement>(null)
  // Lets callbacks with few dependencies see current values without being created anew on each
  // render, which would defeat memoized cards.
  const latest = useRef({ selected, connectingFrom, view, workflow })
  // Runs after each render, and as a layout effect it comes before the ordinary effects below, so
  // `fit` already finds the new workflow here.
  useLayoutEffect(() => {
    latest.current = { selected, connectingFrom, view, workflow }
  })

  const { nodes: stored, connections, groups = [], notes = [] } = workflow
  const by = drag?.by
  // A preview of the held nodes at their shifted places. Nodes that are not held keep their
  // object, and without a node drag the stored array itself is used.
  const nodes = useMemo(
    () =>
      drag?.kind === 'nodes' && by
        ? stored.map((node) =>
            drag.ids.has(node.id)
              ? { ...node, position: { x: node.position.x + by.x, y: node.position.y + by.y } }
              : node,
          )
        : stored,
    [stored, drag?.kind, drag?.ids, by],
  )
  const byId = useMemo(() => new Map(nodes.map((node) => [node.id, node])), [nodes])
  // Built from the stored nodes, not the preview, so dragging does not compute the order again at
  // every move.
  const order = useMemo(() => computeExecutionOrder(stored, connections), [stored, connections])
  // Numbers the lines that leave the same node, in the order of the array. Lines A→B, C→D, A→E get
  // 0, 0 and 1. The index later picks the label of the output, so reordering the connections can
  // change labels.
  const outputs = useMemo(() => {
    const count = new Map<string, number>()
    return new Map(
      connections.map(({ id, sourceId }) => {
        const index = count.get(sourceId) ?? 0
        count.set(sourceId, index + 1)
        return [id, index]
      }),
    )
  }, [connections])

  // Turns a pointer position into drawing units, the reverse of the transform on the drawing. A
  // pointer 300 px from the left edge, with offset 100 and zoom 2, is at (300 - 100) / 2 = 100.
  const pointOf = useCallback((event: { clientX: number; clientY: number }): Point => {
    const box = area.current?.getBoundingClientRect()
    const now = latest.current.view
    return {
      x: (event.clientX - (box?.left ?? 0) - now.x) / now.zoom,
      y: (event.clientY - (box?.top ?? 0) - now.y) / now.zoom,
    }
  }, [])

  // Zooms around `at`, given in pixels from the corner of the area, or around its middle. Whatever
  // lies at that point stays there.
  const zoomBy = useCallback((factor: number, at?: Point) => {
    setView((before) => {
      const box = area.current?.getBoundingClientRect()
      const middle = at ?? { x: (box?.width ?? 0) / 2, y: (box?.height ?? 0) / 2 }
      const zoom = clamp(before.zoom * factor, 0.2, 2)
      // Taken from the limited zoom, not from `factor`. At zoom 2 a further step closer gives
      // scale 1, so the drawing does not slide.
      const scale = zoom / before.zoom
      // From zoom 1 and offset 0, a factor of 1.25 around 400 gives 400 - 400 * 1.25 = -100. The
      // unit 400 is then at 400 * 1.25 - 100 = 400, as before.
      return {
        zoom,
        x: middle.x - (middle.x - before.x) * scale,
        y: middle.y - (middle.y - before.y) * scale,
      }
    })
  }, [])

  // Centres all nodes in the area. Groups and notes do not count towards the size.
  const fit = useCallback(() => {
    const box = area.current?.getBoundingClientRect()
    const all = latest.current.workflow.nodes.map(({ position }) => position)
    // Without nodes, Math.min and Math.max would give infinities, so an empty drawing goes back to
    // the starting view.
    if (!box || all.length === 0) return setView({ x: 0, y: 0, zoom: 1 })
    const [left, top] = [Math.min(...all.map(({ x }) => x)), Math.min(...all.map(({ y }) => y))]
    const width = Math.max(...all.map(({ x }) => x)) + nodeWidth - left
    const height = Math.max(...all.map(({ y }) => y)) + 56 - top
    // Leaves 60 px free on both sides. For an area 1000 wide and a drawing 1760 wide this is 880 /
    // 1760 = 0.5. The limit of 1 keeps small drawings from being blown up, and at 0.2 a very large
    // one may still reach beyond the edges.
    const zoom = clamp(Math.min((box.width - 120) / width, (box.height - 120) / height), 0.2, 1)
    // Half of the free room goes before the drawing, and `left * zoom` takes away where its first
    // node begins.
    setView({
      zoom,
      x: (box.width - width * zoom) / 2 - left * zoom,
      y: (box.height - height * zoom) / 2 - top * zoom,
    })
  }, [])

  useEffect(() => {
    const element = area.current
    if (!element) return
    // React's own listener could not keep the page from scrolling.
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      if (event.ctrlKey || event.metaKey) {
        const box = element.getBoundingClientRect()
        // `zoomBy` wants the point relative to the area, while the event counts from the window.
        const at = { x: event.clientX - box.left, y: event.clientY - box.top }
        // The exponential makes steps cancel out: a deltaY of 30 and then -30 returns to the same
        // zoom, as long as no limit was hit. Browsers also report a trackpad pinch as a wheel with
        // ctrlKey.
        zoomBy(Math.exp(-event.deltaY / 300), at)
      } else setView((now) => ({ ...now, x: now.x - event.deltaX, y: now.y - event.deltaY }))
    }
    element.addEventListener('wheel', turn, { passive: false })
    return () => element.removeEventListener('wheel', turn)
  }, [zoomBy])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another drawing is shown as a whole.
  useEffect(fit, [workflow.id, fit])
  // The log of a test run takes more and more room, and people want to see where it is.
  useEffect(() => {
    if (!simRunning || !area.current) return
    // The observer also fires once when it starts, so the drawing is fitted at the beginning of a
    // run as well.
    const watch = new ResizeObserver(fit)
    watch.observe(area.current)
    return () => watch.disconnect()
  }, [simRunning, fit])

  // Whoever adds a node, or opens its settings over it, still sees it. While it is held, it stays under the pointer.
  const chosen = selected.size === 1 && !drag ? [...selected][0] : undefined
  // Depends on the id alone, so moving the view by hand afterwards is not undone. A drag clears
  // `chosen`, so dropping a single selected node runs this again.
  useEffect(() => {
    const box = area.current?.getBoundingClientRect()
    const node = latest.current.workflow.nodes.find(({ id }) => id === chosen)
    if (!box || !node) return
    /** How far to move, for a card that begins at a place, to be inside of the room there is. */
    const inside = (start: number, size: number, room: number) =>
      start < 20 ? 20 - start : Math.min(0, room - 20 - size - start)
    // In a room 800 wide, a card 224 wide that starts at 700 moves by 800 - 20 - 224 - 700 = -144,
    // and one that starts at 5 moves by 15. If nothing has to move, the same object is returned
    // and React can skip the update.
    setView((now) => {
      const { x, y } = node.position
      const right = inside(x * now.zoom + now.x, nodeWidth * now.zoom, box.width)
      const down = inside(y * now.zoom + now.y, heightOf(node) * now.zoom, box.height)
      return right || down ? { ...now, x: now.x + right, y: now.y + down } : now
    })
  }, [chosen])

  const choose = useCallback(
    (id: string, isAdded: boolean) => {
      // With `isAdded` the id is toggled in a copy of the selection; otherwise it becomes the only
      // one selected.
      const next = new Set(isAdded ? latest.current.selected : [])
      if (isAdded && next.has(id)) next.delete(id)
      else next.add(id)
      setSelected(next)
    },
    [setSelected],
  )
  const pressNode = useCallback(
    (id: string, event: PointerEvent) => {
      if (event.button !== 0) return
      // Otherwise the area's own handler would clear the selection and begin to move the
      // background.
      event.stopPropagation()
      const now = latest.current.selected
      // A plain press on a node that is already selected leaves the selection alone, so several
      // nodes can be dragged together.
      if (event.shiftKey || !now.has(id)) choose(id, event.shiftKey)
      // `now` is the selection from before `choose`. A press with Shift, or on a node outside it,
      // drags that node alone.
      const ids = now.has(id) && !event.shiftKey ? now : new Set([id])
      setDrag({ kind: 'nodes', ids, start: pointOf(event), by: { x: 0, y: 0 } })
      // The area handles moves and the release, and capturing keeps them coming when the pointer
      // leaves it.
      area.current?.setPointerCapture(event.pointerId)
    },
    [choose, pointOf],
  )
  const pressNote = useCallback(
    (id: string, event: PointerEvent) => {
      // Keeps the node selection, which the area's handler would clear.
      event.stopPropagation()
      setDrag({ kind: 'note', ids: new Set([id]), start: pointOf(event), by: { x: 0, y: 0 } })
      area.current?.setPointerCapture(event.pointerId)
    },
    [pointOf],
  )
  const pressPort = useCallback(
    (id: string, port: 'input' | 'output') => {
      const from = latest.current.connectingFrom
      // Pressing the same output again cancels the line that was begun. An input does something
      // only after an output was pressed.
      if (port === 'output') setConnectingFrom(from === id ? undefined : id)
      else if (from) connect(from, id)
    },
    [setConnectingFrom, connect],
  )

  const move = (event: PointerEvent) => {
    if (!drag) return
    if (drag.kind === 'view') {
      // Uses raw pointer movement: the background follows the pointer, so the spot under it, and
      // with it the result of `pointOf`, would hardly change.
      setView((now) => ({ ...now, x: now.x + event.movementX, y: now.y + event.movementY }))
      return
    }
    const point = pointOf(event)
    // Measured from the start each time instead of added up, so a skipped or repeated event leaves
    // no error behind.
    setDrag({ ...drag, by: { x: point.x - drag.start.x, y: point.y - drag.start.y } })
  }
  const release = () => {
    if (!drag) return
    // The drag of this render stays readable below, although the state is already cleared.
    setDrag(undefined)
    // Keeps a slightly shaky click from being stored as a move. An offset of (1, 1) adds up to 2
    // and is ignored; (2, 1) counts. These are drawing units, so at zoom 0.5 each screen pixel
    // counts double.
    const hasMoved = Math.abs(drag.by.x) + Math.abs(drag.by.y) > 2
    if (drag.kind === 'nodes' && hasMoved) {
      // One rounded offset for all held nodes, so their distances to each other stay the same.
      editor.moveNodes(drag.ids, { x: Math.round(drag.by.x), y: Math.round(drag.by.y) })
    } else if (drag.kind === 'note' && hasMoved) {
      const [id = ''] = drag.ids
      const note = notes.find((each) => each.id === id)
      // The note may have gone while it was held.
      if (note) {
        const position = { x: note.position.x + drag.by.x, y: note.position.y + drag.by.y }
        editor.updateNote(id, { position })
      }
    } else if (drag.kind === 'choice') {
      const box = boxOf(drag)
      // Replaces the selection with every node that the frame overlaps, even partly. Merely
      // touching an edge is not enough.
      setSelected(
        new Set(
          stored
            .filter(
              (node) =>
                node.position.x < box.left + box.width &&
                node.position.x + nodeWidth > box.left &&
                node.position.y < box.top + box.height &&
                node.position.y + heightOf(node) > box.top,
            )
            .map(({ id }) => id),
        ),
      )
    }
  }

  // Becomes undefined when the node where the line began is no longer there, which also hides the
  // hint and the suggestions.
  const source = connectingFrom ? byId.get(connectingFrom) : undefined
  // Types that the catalogue does not know become empty lists, and flatMap drops them.
  const suggestions = (getNodeType(source?.type ?? '')?.suggestions ?? []).flatMap(
    (type) => getNodeType(type) ?? [],
  )
  // Spaces alone count as no search, and then no card is marked as found.
  const word = search.trim().toLowerCase()

  return (
    <div
      ref={area}
      onPointerDown={(event) => {
        // Buttons, text fields and the panels marked `data-fixed` handle their own presses.
        if (
          event.button !== 0 ||
          (event.target as Element).closest('button, textarea, [data-fixed]')
        )
          return
        event.currentTarget.setPointerCapture(event.pointerId)
        if (!event.shiftKey) setSelected(nothing)
        const kind = event.shiftKey ? 'choice' : 'view'
        setDrag({ kind, ids: nothing, start: pointOf(event), by: { x: 0, y: 0 } })
      }}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => setDrag(undefined)}
      className="relative min-w-0 flex-1 touch-none select-none overflow-clip bg-background"
      style={{
        backgroundImage: 'radial-gradient(var(--border) 1px, transparent 1px)',
        backgroundSize: `${20 * view.zoom}px ${20 * view.zoom}px`,
        backgroundPosition: `${view.x}px ${view.y}px`,
      }}
    >
      <div
        className="absolute top-0 left-0 origin-top-left"
        style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.zoom})` }}
      >
        {groups.map((group) => (
          <GroupFrame
            key={group.id}
            group={group}
            nodes={nodes}
            onRename={onRenameGroup}
            onDelete={editor.ungroup}
          />
        ))}
        <svg
          aria-hidden
          className="pointer-events-none absolute top-0 left-0 size-px overflow-visible"
        >
          <defs>
            {[
              ['runnel-arrow', 'var(--input)'],
              ['runnel-arrow-active', 'var(--primary)'],
            ].map(([id, color]) => (
              <marker
                key={id}
                id={id}
                viewBox="0 0 10 10"
                refX={5}
                refY={5}
                markerWidth={5}
                markerHeight={5}
                orient="auto"
              >
                <path d="M 0 0 L 10 5 L 0 10 z" fill={color} />
              </marker>
            ))}
          </defs>
          {connections.map((line) => {
            const [from, to] = [byId.get(line.sourceId), byId.get(line.targetId)]
            // A connection whose end is missing from the nodes is skipped, as there is no position
            // to draw it to.
            if (!from || !to) return null
            // A line takes its colour from the node it leaves, not from the one it reaches.
            const state = simNodeStates[line.sourceId]
            return (
              <WorkflowEdge
                key={line.id}
                conn={line}
                source={from}
                target={to}
                outputIndex={outputs.get(line.id) ?? 0}
                isHighlighted={selected.has(line.sourceId) || selected.has(line.targetId)}
                simColor={state && simColors[state]}
                animateConnections={animateConnections && !drag}
                onDelete={editor.disconnect}
                onDoubleClick={onLabelConnection}
              />
            )
          })}
        </svg>
        {nodes.map((node) => (
          <NodeCard
            key={node.id}
            node={node}
            order={order.get(node.id)}
            isSelected={selected.has(node.id)}
            isFound={word !== '' && node.label.toLowerCase().includes(word)}
            isConnecting={connectingFrom !== undefined && connectingFrom !== node.id}
            hasBreakpoint={breakpoints.has(node.id)}
            state={simNodeStates[node.id]}
            onPress={pressNode}
            onChoose={choose}
            onPort={pressPort}
          />
        ))}
        {notes.map((note) => {
          // Only the held note gets a new object; the others are passed on as stored.
          const isDragging = drag?.kind === 'note' && drag.ids.has(note.id)
          return (
            <StickyNoteCard
              key={note.id}
              note={
                isDragging
                  ? {
                      ...note,
                      position: { x: note.position.x + drag.by.x, y: note.position.y + drag.by.y },
                    }
                  : note
              }
              isDragging={isDragging}
              onPress={pressNote}
              onUpdate={editor.updateNote}
              onDelete={editor.removeNote}
            />
          )
        })}
        {drag?.kind === 'choice' && (
          <div className="absolute border border-primary bg-primary/10" style={boxOf(drag)} />
        )}
      </div>

      {source && (
        <>
          <p
            role="status"
            className="absolute bottom-4 left-1/2 -translate-x-1/2 rounded-full border bg-popover px-3 py-1 text-xs shadow-popover"
          >
            Click an input port to connect · Press Esc to cancel
          </p>
          {suggestions.length > 0 && (
            <div
              data-fixed
              className="absolute top-3 right-3 w-56 rounded-lg border bg-popover p-2 shadow-popover"
            >
              <p className="px-1.5 pb-1 font-medium text-xs">Quick add & connect</p>
              {suggestions.map(({ type, label, description, icon }) => (
                <button
                  key={type}
                  type="button"
                  onClick={() =>
                    editor.addNode(
                      type,
                      { x: source.position.x + 300, y: source.position.y },
                      source.id,
                    )
                  }
                  className="flex w-full items-center gap-2 rounded-md px-1.5 py-1 text-left hover:bg-accent"
                >
                  <span aria-hidden>{icon}</span>
                  <span className="min-w-0">
                    <span className="block truncate">{label}</span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {description}
                    </span>
                  </span>
                </button>
              ))}
            </div>
          )}
        </>
      )}
      <div data-fixed className="absolute bottom-3 left-3 flex items-end gap-2">
        <WorkflowMinimap nodes={stored} connections={connections} />
        <span className="flex flex-col rounded-md border bg-card">
          <IconButton icon={Plus} size="icon-sm" label="Closer" onClick={() => zoomBy(1.25)} />
          <IconButton
            icon={Minus}
            size="icon-sm"
            label="Further away"
            onClick={() => zoomBy(0.8)}
          />
          <IconButton icon={Maximize} size="icon-sm" label="Show everything" onClick={fit} />
        </span>
      </div>
    </div>
  )
}

/**
 * Turns a drag in any direction into a box with positive size. Start (100, 100) and by (-40, 30)
 * give left 60, top 100, width 40, height 30. The frame on screen and the test on release both use
 * it, so what people see is what gets selected.
 */
const boxOf = ({ start, by }: Drag) => ({
  left: Math.min(start.x, start.x + by.x),
  top: Math.min(start.y, start.y + by.y),
  width: Math.abs(by.x),
  height: Math.abs(by.y),
})
