import type { Fields, KeptChange } from '#core/live/keptChange.ts'
import {
  around,
  type Box,
  boundsOf,
  grown,
  isWithin,
  meets,
  type Point,
  type TurnedBox,
} from '#lib/shapes/box.ts'
import type { computeResize } from '#lib/shapes/resize.ts'
import { type Guide, type Snapped, snapThreshold, snapToElements } from '#lib/shapes/snapping.ts'
import { type Live, openLive } from './live.ts'
import type { StageView } from './stageView.ts'
import { openValue, type Value } from './value.ts'

/** What stands on a stage. Everything else about it is the app's. */
export interface StageElement extends TurnedBox {
  id: string
}

/** From a press to the release of the pointer. Points are those of the board. */
export interface Gesture {
  move?: (at: Point, event: PointerEvent) => void
  end?: (at: Point, event: PointerEvent) => void
  /** A second finger came down, or Escape was pressed. */
  cancel?: () => void
}

/** What a press on the stage begins. */
export type Tool = (at: Point, event: PointerEvent) => Gesture | undefined

export interface StageOptions<E extends StageElement> {
  /** The lowest first. */
  elements: readonly E[]
  /** Without it people look, select and copy. */
  mayEdit: boolean
  /** Stores what a gesture did: one change, and so one step of undo. */
  onChange: (change: KeptChange<E>) => unknown
  /** Instead of selecting and moving. */
  tool?: Tool
  isLocked?: (element: E) => boolean
  /** Whether a point meets an element; its box unless told otherwise. */
  isHit?: (element: E, at: Point, reach: number) => boolean
  /** Whether a frame that is pulled up takes an element; whatever it touches unless told otherwise. */
  isCaught?: (element: E, box: Box) => boolean
  /** What is selected with an element, such as its group. */
  groupOf?: (element: E) => readonly string[]
  /** What moves along with others, such as all that lies in a frame. */
  carriedBy?: (moved: readonly E[]) => readonly string[]
  /** New elements like others, for those that are dragged with Alt held. */
  copiesOf?: (elements: readonly E[]) => readonly E[]
  /** Another rule for what a handle does. */
  resize?: typeof computeResize
  keepsAspect?: (element: E, event: PointerEvent) => boolean
  /** What a new size does to an element beside its box, as to the points of a line. */
  resized?: (element: E, box: Box) => Partial<E>
  /** A double click or Enter: its text is edited. */
  onOpen?: (element: E, event?: MouseEvent) => void
}

/**
 * The means of a stage, the same object for as long as it is open. Tools, panels and shortcuts use it, too. What changes
 * with the pointer stands in values of its own, so that a movement draws nothing but what it concerns.
 */
export interface StageControl<E extends StageElement = StageElement> {
  view: StageView
  live: Live
  selected: Value<ReadonlySet<string>>
  guides: Value<readonly Guide[]>
  marquee: Value<Box | undefined>
  /** Copies that stay behind while what they were made from is dragged. */
  left: Value<readonly E[]>
  hovered: Value<string | undefined>
  options: () => StageOptions<E>
  element: (id: string) => E | undefined
  selection: () => E[]
  select: (ids: Iterable<string>) => void
  /** The topmost element at a point of the board. */
  elementAt: (at: Point, test?: (element: E) => boolean) => E | undefined
  /** What meets a box, the lowest first. */
  elementsIn: (box: Box) => E[]
  /** A box pulled to what stands around it, as far as it is seen. */
  snapped: (box: Box, except: ReadonlySet<string>) => Snapped
  /** Writes new values of elements as one change. */
  change: (changed: ReadonlyMap<string, Fields>, added?: readonly E[]) => void
  /** Moves the selection; presses that follow each other are one change. */
  nudge: (dx: number, dy: number) => void
  /** Writes down what such presses moved, before anything else is done. */
  settle: () => void
}

const nudgePause = 500

export function openStage<E extends StageElement>(
  view: StageView,
  options: () => StageOptions<E>,
): StageControl<E> {
  const live = openLive()
  const selected = openValue<ReadonlySet<string>>(new Set())
  let known: readonly E[] = []
  let byId = new Map<string, E>()
  const element = (id: string) => {
    const { elements } = options()
    if (elements !== known) {
      known = elements
      byId = new Map(elements.map((each) => [each.id, each]))
    }
    return byId.get(id)
  }
  const selection = () => [...selected.get()].flatMap((id) => element(id) ?? [])
  const change: StageControl<E>['change'] = (changed, added = []) => {
    const { onChange } = options()
    if (changed.size || added.length) {
      onChange({ ...(added.length && { added }), ...(changed.size && { changed }) })
    }
    live.clear()
  }
  const movable = () => {
    const { isLocked, carriedBy } = options()
    const own = selection().filter((each) => !isLocked?.(each))
    return new Set([...own.map(({ id }) => id), ...(carriedBy?.(own) ?? [])])
  }

  let nudged = { x: 0, y: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined
  let ids: ReadonlySet<string> = new Set()
  const endNudge = () => {
    clearTimeout(timer)
    timer = undefined
    const { x, y } = nudged
    nudged = { x: 0, y: 0 }
    change(movedBy(ids, element, { x, y }))
  }

  const settle = () => {
    if (timer) endNudge()
  }

  return {
    view,
    live,
    selected,
    guides: openValue<readonly Guide[]>([]),
    marquee: openValue<Box | undefined>(undefined),
    left: openValue<readonly E[]>([]),
    hovered: openValue<string | undefined>(undefined),
    options,
    element,
    selection,
    select(next) {
      settle()
      const { groupOf } = options()
      const all = new Set(next)
      if (groupOf) {
        for (const id of [...all]) {
          const each = element(id)
          for (const other of each ? groupOf(each) : []) all.add(other)
        }
      }
      const held = selected.get()
      if (all.size !== held.size || [...all].some((id) => !held.has(id))) selected.set(all)
    },
    elementAt(at, test = () => true) {
      const { elements, isHit = isWithin } = options()
      const reach = 4 / view.get().zoom
      return elements.findLast((each) => isHit(each, at, reach) && test(each))
    },
    elementsIn: (box) => options().elements.filter((each) => meets(around(each), box)),
    snapped(box, except) {
      const { zoom } = view.get()
      const seen = view.seen()
      const others = options().elements.filter((each) => !except.has(each.id) && meets(each, seen))
      // Where hundreds are seen, one of them is level with everything.
      const near =
        others.length > 200 ? others.filter((each) => meets(each, grown(box, 150 / zoom))) : others
      return snapToElements(box, near.slice(0, 200), snapThreshold / zoom)
    },
    change,
    settle,
    nudge(dx, dy) {
      if (!timer) ids = movable()
      if (!ids.size || !options().mayEdit) return
      nudged = { x: nudged.x + dx, y: nudged.y + dy }
      live.drag(ids, nudged)
      clearTimeout(timer)
      timer = setTimeout(endNudge, nudgePause)
    },
  }
}

/** The new places of elements that went along. */
export function movedBy<E extends StageElement>(
  ids: Iterable<string>,
  element: (id: string) => E | undefined,
  by: Point,
): Map<string, Fields> {
  const changed = new Map<string, Fields>()
  if (!by.x && !by.y) return changed
  for (const id of ids) {
    const each = element(id)
    if (each) changed.set(id, { x: each.x + by.x, y: each.y + by.y })
  }
  return changed
}

export const boundsOfSelection = <E extends StageElement>(stage: StageControl<E>) =>
  boundsOf(stage.selection().map(stage.live.shown))
