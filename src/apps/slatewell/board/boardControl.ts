/*
 * Builds the control through which an open board is read and changed, and the rows for new
 * elements and connectors. Its methods take the current rows and change functions from lists() at
 * each call, so nothing stored is cached here. What belongs only to the moment, such as the tool,
 * the edited element and the ink, lives in observable values. Changes come back as steps; place
 * and erase leave theirs out of the undo history and offer the way back in a message instead.
 */
import { flushSync } from 'react-dom'
import type { Fields, KeptChange } from '#core/live/keptChange.ts'
import type { Step } from '#core/live/keptList.ts'
import { leaveOut, offerUndo } from '#core/live/offerUndo.ts'
import type { StageControl } from '#core/stage/stage.ts'
import { openValue, type Value } from '#core/stage/value.ts'
import { counted } from '#core/ui/notation.ts'
import type { Point } from '#lib/shapes/box.ts'
import type { StrokePoint } from '#lib/shapes/strokes.ts'
import type { ElementActions } from '../elements/elementActions.ts'
import { kinds } from '../elements/kinds.ts'
import type { Board, BoardChange } from '../records/boards.ts'
import { type BoardConnector, type ConnectorView, toConnectorRow } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'
import type { ArrowEnd } from './heldEnds.ts'

/** What somebody puts on a board; the rest of an element follows. */
export type NewElement = Pick<BoardElement, 'type' | 'x' | 'y' | 'width' | 'height'> &
  Partial<Pick<BoardElement, 'id' | 'style' | 'content' | 'rotation' | 'z_index' | 'group_id'>>

/**
 * The two ends must be given; newConnectorRow has defaults for the look.
 */
export type NewConnector = Pick<
  ConnectorView,
  'fromElementId' | 'fromPort' | 'toElementId' | 'toPort'
> &
  Partial<ConnectorView>

/** What is being drawn at this moment, in units of the board. */
export type Ink =
  | { kind: 'line'; from: Point; to: Point; isArrow: boolean }
  | { kind: 'arrow'; ends: readonly [ArrowEnd, ArrowEnd] }
  | { kind: 'box'; x: number; y: number; width: number; height: number; type: string }
  | {
      kind: 'stroke'
      points: readonly StrokePoint[]
      color: string
      width: number
      opacity: number
    }
  | { kind: 'lasso'; points: readonly StrokePoint[] }
  | { kind: 'connector'; from: ConnectorEnd; to: Point }

export interface ConnectorEnd {
  elementId: string
  port: ConnectorView['fromPort']
}

export type ToolId = string

/**
 * The step that comes back carries the undo that offerBack calls later.
 */
type ChangeList<Row extends { id: string }> = (
  change: KeptChange<Row>,
  options?: { seen?: ReadonlyMap<string, Fields> },
) => Step

/** Where the board's rows are, and how they change. */
export interface BoardLists {
  board: Board
  elements: readonly BoardElement[]
  connectors: readonly ConnectorView[]
  /**
   * Asked by callers, such as the point editor and the paste event, before they change anything.
   */
  canEdit: boolean
  userId: string
  changeElements: ChangeList<BoardElement>
  changeConnectors: ChangeList<BoardConnector>
  changeBoard: (change: BoardChange) => Step
}

/** An open board: what stands on it, and all that can be done there. The same object while it is open. */
export interface BoardControl extends ElementActions {
  /**
   * A function, because the rows change while the control stays the same object; call it anew
   * instead of keeping its result across changes.
   */
  lists: () => BoardLists
  stage: StageControl<BoardElement>
  tool: Value<ToolId>
  isToolLocked: Value<boolean>
  connector: Value<string | undefined>
  ink: Value<Ink | undefined>
  /** The z-index of a new element on top. */
  nextZ: () => number
  /** Puts elements on top, as one step, and gives their ids. */
  create: (elements: readonly NewElement[], connectors?: readonly NewConnector[]) => string[]
  /** The same without a step of undo: the way back is offered in a message. */
  place: (
    label: string,
    elements: readonly NewElement[],
    connectors?: readonly NewConnector[],
  ) => string[]
  change: (changed: ReadonlyMap<string, Partial<BoardElement>>) => void
  remove: (ids: readonly string[]) => void
  /**
   * Meant to be called again and again during a sweep; the calls share one message.
   */
  erase: (ids: readonly string[]) => void
  connect: (connector: NewConnector) => void
  changeConnector: (id: string, change: Partial<ConnectorView>) => void
  removeConnector: (id: string) => void
  /** Back to selecting, unless the tool stays in hand. */
  letGoOfTool: () => void
}

/**
 * Fills in what a new element leaves open. The given z counts only where the element brings no
 * z_index of its own.
 */
export function newRow(
  { userId, board }: Pick<BoardLists, 'userId' | 'board'>,
  { id, type, x, y, width, height, ...more }: NewElement,
  z: number,
): BoardElement {
  // One moment for both created_at and updated_at, so that they are equal on a new row.
  const now = new Date().toISOString()
  return {
    id: id ?? crypto.randomUUID(),
    board_id: board.id,
    type,
    x,
    y,
    width,
    height,
    rotation: more.rotation ?? 0,
    style: more.style ?? {},
    content: more.content ?? {},
    z_index: more.z_index ?? z,
    parent_id: null,
    group_id: more.group_id ?? null,
    is_locked: false,
    is_visible: true,
    created_by: userId || null,
    created_at: now,
    updated_at: now,
  }
}

/**
 * The converted view is spread last, so what the caller gives replaces the defaults above it.
 */
export function newConnectorRow(
  board_id: string,
  { id = crypto.randomUUID(), ...view }: NewConnector,
): BoardConnector {
  return {
    id,
    board_id,
    style: 'curved',
    color: 'hsl(var(--primary))',
    stroke_width: 2,
    label: '',
    start_arrow: 'none',
    end_arrow: 'filled',
    waypoints: [],
    show_label: true,
    created_at: new Date().toISOString(),
    ...(toConnectorRow(view) as Pick<
      BoardConnector,
      'from_element_id' | 'from_port' | 'to_element_id' | 'to_port'
    >),
  }
}

/** A new element of a kind around a point, with what such a one holds. */
export function newOfKind(type: string, at: Point, change: Partial<NewElement> = {}): NewElement {
  // The type must be a known kind, or the next line throws. Code that takes types from outside has
  // to ask kinds.has first, as readElement does.
  const kind = kinds.get(type)!
  // The size is settled first, since the place depends on it: 200 by 100 around (500, 300) starts
  // at (400, 250). As change is spread last, an x, style or content given there replaces the one
  // worked out here.
  const { width = kind.width, height = kind.height } = change
  return {
    type,
    width,
    height,
    x: at.x - width / 2,
    y: at.y - height / 2,
    style: { ...kind.style },
    content: kind.content?.() ?? {},
    ...change,
  }
}

export function openBoardControl(
  stage: StageControl<BoardElement>,
  lists: () => BoardLists,
): BoardControl {
  const tool = openValue<ToolId>('select')
  const isToolLocked = openValue(false)
  const edited = openValue<string | undefined>(undefined)
  const connector = openValue<string | undefined>(undefined)
  // What is written in stays in front; what isn't selected any more is no longer worked in.
  stage.selected.subscribe(() => {
    const selected = stage.selected.get()
    // A selected element lets go of the connector; an emptied selection leaves it as it is.
    if (selected.size > 0) connector.set(undefined)
    const id = edited.get()
    if (id && !selected.has(id)) edited.set(undefined)
  })

  // Counts from the highest z-index, not from the number of elements, as removals leave gaps: 1, 2
  // and 7 give 8, and an empty board gives 1.
  const nextZ = () => {
    const { elements } = lists()
    return elements.length ? Math.max(...elements.map(({ z_index }) => z_index)) + 1 : 1
  }
  // Reads the top once and counts up from there, so the order of the list becomes the order of
  // stacking: with 8 free, three elements get 8, 9 and 10.
  const rowsOf = (some: readonly NewElement[]) => {
    const z = nextZ()
    return some.map((each, i) => newRow(lists(), each, z + i))
  }
  const connectorRow = (line: NewConnector) => newConnectorRow(lists().board.id, line)
  /** What goes with elements: the connectors that hang on them. */
  const attached = (ids: ReadonlySet<string>) =>
    lists()
      .connectors.filter(
        ({ fromElementId, toElementId }) => ids.has(fromElementId) || ids.has(toElementId),
      )
      .map(({ id }) => id)
  // Takes the hanging connectors along, so that none is left pointing to a missing element. Each
  // change gives its own step, and undoing the removal needs them all.
  const removeAll = (ids: readonly string[]): Step[] => {
    const { changeElements, changeConnectors } = lists()
    const lines = attached(new Set(ids))
    return [
      changeElements({ removed: ids }),
      ...(lines.length ? [changeConnectors({ removed: lines })] : []),
    ]
  }
  const offerBack = (label: string, steps: readonly Step[]) =>
    offerUndo(label, () => Promise.all(steps.map((step) => step.undo())))

  // Gathered over several calls of erase until its timer runs out.
  let erased: Step[] = []
  let erasedCount = 0
  let eraseTimer: ReturnType<typeof setTimeout> | undefined

  return {
    lists,
    stage,
    tool,
    isToolLocked,
    edited,
    selected: stage.selected,
    connector,
    ink: openValue<Ink | undefined>(undefined),
    nextZ,
    endEditing: () => edited.set(undefined),
    // Shows a height while it changes, in the live layer only; nothing is stored until update is
    // called.
    grow: (id, height) =>
      height === undefined ? stage.live.clear() : stage.live.patch(new Map([[id, { height }]])),
    update(id, change, seen) {
      lists().changeElements(
        { changed: new Map([[id, change]]) },
        seen && { seen: new Map([[id, seen]]) },
      )
    },
    change(changed) {
      if (changed.size) lists().changeElements({ changed })
    },
    create(some, lines = []) {
      const { changeElements, changeConnectors } = lists()
      const added = rowsOf(some)
      // Whoever selects them next, or brings them into view, finds them on the board.
      flushSync(() => {
        if (added.length) changeElements({ added })
        if (lines.length) changeConnectors({ added: lines.map(connectorRow) })
      })
      return added.map(({ id }) => id)
    },
    place(label, some, lines = []) {
      const { changeElements, changeConnectors } = lists()
      const added = rowsOf(some)
      // Kept as a function because the changes have to run inside leaveOut, which gives back their
      // steps for the offer. The rows are made before that, so their ids can be returned.
      const put = () => [
        changeElements({ added }),
        ...(lines.length ? [changeConnectors({ added: lines.map(connectorRow) })] : []),
      ]
      offerBack(
        label,
        flushSync(() => leaveOut(put)),
      )
      return added.map(({ id }) => id)
    },
    remove(ids) {
      if (ids.length) removeAll(ids)
      // Happens even if no ids were given, so the selection is empty after each call.
      stage.select([])
    },
    erase(ids) {
      if (!ids.length) return
      erased.push(...leaveOut(() => removeAll(ids)))
      // Counts the elements alone; connectors that went with them are undone, too, but not
      // mentioned.
      erasedCount += ids.length
      // Each call starts the wait of 400 ms again: erasing one element at 0, 300 and 600 ms gives
      // a single message at 1000 ms, for three.
      clearTimeout(eraseTimer)
      // One message for all that a sweep took away.
      eraseTimer = setTimeout(() => {
        offerBack(`${counted(erasedCount, 'element')} erased`, erased)
        // A new array, not the old one emptied: the offered undo still holds the old one and goes
        // through it when it is called.
        erased = []
        erasedCount = 0
      }, 400)
    },
    connect: (line) => void lists().changeConnectors({ added: [connectorRow(line)] }),
    changeConnector: (id, change) =>
      void lists().changeConnectors({ changed: new Map([[id, toConnectorRow(change)]]) }),
    removeConnector(id) {
      lists().changeConnectors({ removed: [id] })
      // Otherwise the value would go on naming a connector that is gone.
      connector.set(undefined)
    },
    letGoOfTool() {
      if (!isToolLocked.get()) tool.set('select')
    },
  }
}
