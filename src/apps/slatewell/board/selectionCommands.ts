/*
 * Carries out what can be done to a selection: copy, remove, move, group, lock, restack, convert
 * and style. The functions read the selection from the board when they run, work out a map of
 * changes by element id, and hand it over in a single call. Copying and restacking first put the
 * selection in drawing order, because positions in that list decide the new ids and heights. The
 * copied style is the one thing remembered here between calls.
 */
import { Copy, Group, Lock, LockOpen, Trash2, Ungroup } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { type Alignment, aligned, type Places } from '#lib/shapes/alignment.ts'
import type { Point } from '#lib/shapes/box.ts'
import { kinds } from '../elements/kinds.ts'
import { elementsIn } from '../pictures/boardPicture.tsx'
import type { BoardElement } from '../records/elements.ts'
import type { BoardControl, NewConnector, NewElement } from './boardControl.ts'
import { holdingCopies } from './heldEnds.ts'

/** Elements again, a little further on or where they are wanted; groups and connectors among them stay together. */
export function copiesOf(
  board: BoardControl,
  elements: readonly BoardElement[],
  by: Point = { x: 20, y: 20 },
): { elements: NewElement[]; connectors: NewConnector[] } {
  // Where copies share a place in the drawing order, their ids decide: in their order, none comes to lie on another.
  const fresh = elements.map(() => crypto.randomUUID()).sort()
  // Sorted ids are dealt out by position, so callers must pass elements in drawing order. The same
  // map later points arrow ends and connectors at the copies.
  const ids = new Map(elements.map(({ id }, i) => [id, fresh[i]!]))
  const groups = new Map<string, string>()
  const groupOf = (id: string | null) => {
    if (!id) return null
    // The first member of a group makes the new id and later members find it, so the copies form a
    // group apart from the originals.
    const known = groups.get(id) ?? crypto.randomUUID()
    groups.set(id, known)
    return known
  }
  return {
    elements: elements.map(
      ({ id, type, x, y, width, height, rotation, style, content, group_id }) => ({
        id: ids.get(id)!,
        type,
        x: x + by.x,
        y: y + by.y,
        width,
        height,
        rotation,
        style,
        content: holdingCopies(content, ids),
        group_id: groupOf(group_id),
      }),
    ),
    connectors: board
      .lists()
      .connectors.flatMap(({ id: _, fromElementId, toElementId, ...line }) => {
        const [from, to] = [ids.get(fromElementId), ids.get(toElementId)]
        // A connector is copied only if both of its elements are; otherwise the copy would have a
        // loose end.
        if (!from || !to) return []
        const waypoints = line.waypoints.map(({ x, y }) => ({ x: x + by.x, y: y + by.y }))
        return [{ ...line, waypoints, fromElementId: from, toElementId: to }]
      }),
  }
}

/** The selection in the order in which it is drawn, and with a frame all that lies in it. */
export function inDrawingOrder(board: BoardControl): BoardElement[] {
  const { elements } = board.lists()
  const frames = board.stage.selection().filter(({ type }) => type === 'frame')
  const inside = frames.flatMap((frame) => elementsIn(frame, elements))
  // The set absorbs elements that are both selected and inside a selected frame. Filtering the
  // board's list afterwards gives drawing order, whatever the order of selecting.
  const ids = new Set([...board.selected.get(), ...inside.map(({ id }) => id)])
  return elements.filter(({ id }) => ids.has(id))
}

export function duplicate(board: BoardControl): void {
  const { elements, connectors } = copiesOf(board, inDrawingOrder(board))
  if (elements.length) board.stage.select(board.create(elements, connectors))
}

export function removeSelected(board: BoardControl): void {
  // A chosen connector goes first, and selected elements then stay. Without one, locked elements
  // are passed over.
  const connector = board.connector.get()
  if (connector) board.removeConnector(connector)
  else board.remove(board.stage.selection().flatMap(({ id, is_locked }) => (is_locked ? [] : id)))
}

/** Frames take along what lies in them. */
export function moveTo(board: BoardControl, places: Places | ReadonlyMap<string, Point>): void {
  const { element, options } = board.stage
  const moved = new Map<string, Partial<Point>>()
  for (const [id, place] of places) {
    const frame = element(id)
    if (!frame || frame.is_locked) continue
    moved.set(id, place)
    // A place may name just one axis; the other falls back to the frame's own, for a shift of 0. A
    // frame at (100, 50) given only x 130 moves its contents by 30 across and nothing down.
    const { x = frame.x, y = frame.y } = place
    for (const inside of options().carriedBy?.([frame]) ?? []) {
      // What has a place of its own in this move goes there, not along with the frame; otherwise
      // the order of the map would decide.
      if (places.has(inside)) continue
      const each = element(inside)!
      moved.set(inside, { x: each.x + x - frame.x, y: each.y + y - frame.y })
    }
  }
  board.change(moved)
}

export const align = (board: BoardControl, kind: Alignment): void =>
  moveTo(board, aligned(kind, board.stage.selection()))

const changeSelected = (board: BoardControl, change: Partial<BoardElement>) =>
  board.change(new Map([...board.selected.get()].map((id) => [id, change])))

/**
 * The id is made once for the whole selection, and it replaces any group an element was in before.
 */
export const group = (board: BoardControl): void =>
  changeSelected(board, { group_id: crypto.randomUUID() })
export const ungroup = (board: BoardControl): void => changeSelected(board, { group_id: null })

export const isGrouped = (board: BoardControl): boolean =>
  board.stage.selection().some(({ group_id }) => group_id !== null)

export function toggleLock(board: BoardControl): void {
  // A mixed selection is locked as a whole; it takes a fully locked one to unlock.
  const isLocked = board.stage.selection().every(({ is_locked }) => is_locked)
  changeSelected(board, { is_locked: !isLocked })
}

export function bringToFront(board: BoardControl): void {
  const z = board.nextZ()
  // Counting up keeps the order among the chosen: from 12, three elements get 12, 13 and 14.
  board.change(new Map(inDrawingOrder(board).map(({ id }, i) => [id, { z_index: z + i }])))
}

export function sendToBack(board: BoardControl): void {
  const chosen = inDrawingOrder(board)
  const lowest = board.lists().elements[0]?.z_index ?? 1
  // With a lowest of 5, three elements get 2, 3 and 4: below the rest, and still in their own
  // order.
  board.change(new Map(chosen.map(({ id }, i) => [id, { z_index: lowest - chosen.length + i }])))
}

/**
 * The order here is the cycle that converting steps through.
 */
const convertible = ['rectangle', 'ellipse', 'diamond', 'triangle', 'hexagon', 'star', 'sticky']

/** Whether something is selected that can be another shape. */
export const isConvertible = (board: BoardControl): boolean =>
  board.stage.selection().some(({ type }) => convertible.includes(type))

/** Makes the selected shapes those of the next kind, or the one before. */
export function convertType(board: BoardControl, by = 1): void {
  const changed = board.stage.selection().flatMap(({ id, type }) => {
    const at = convertible.indexOf(type)
    if (at < 0) return []
    // Both ends wrap: a step on from the last gives index 0, and a step back from the first gives
    // -1, which at() reads as the last.
    return [[id, { type: convertible.at((at + by) % convertible.length)! }] as const]
  })
  board.change(new Map(changed))
}

/**
 * Belongs to the module, not to a board, so a style copied on one board can be pasted on another.
 */
let copiedStyle: BoardElement['style'] | undefined
export function copyStyle(element: BoardElement | undefined): void {
  if (element) copiedStyle = element.style
}
export function pasteStyle(board: BoardControl): void {
  if (!copiedStyle) return
  // The constant keeps the type narrowed inside the callback, which a variable that can be
  // reassigned would not.
  const style = copiedStyle
  board.change(
    new Map(
      board.stage.selection().map((each) => [each.id, { style: { ...each.style, ...style } }]),
    ),
  )
}

export const changeStyle = (board: BoardControl, change: BoardElement['style']): void =>
  board.change(
    new Map(
      board.stage.selection().map((each) => [each.id, { style: { ...each.style, ...change } }]),
    ),
  )

/** What stands above a selection, at hand for one press. */
export function quickCommands(board: BoardControl): Command[] {
  const selection = board.stage.selection()
  // every() holds for an empty list, so the length check keeps an empty selection from being
  // offered "Unlock".
  const isLocked = selection.length > 0 && selection.every(({ is_locked }) => is_locked)
  return [
    {
      id: 'board.duplicate',
      label: 'Duplicate',
      icon: Copy,
      shortcut: '⌘D',
      run: () => duplicate(board),
    },
    {
      id: 'board.lock',
      label: isLocked ? 'Unlock' : 'Lock',
      icon: isLocked ? LockOpen : Lock,
      shortcut: '⌘L',
      run: () => toggleLock(board),
    },
    {
      id: 'board.group',
      label: 'Group',
      icon: Group,
      shortcut: '⌘G',
      available: selection.length > 1,
      run: () => group(board),
    },
    {
      id: 'board.ungroup',
      label: 'Ungroup',
      icon: Ungroup,
      shortcut: '⌘⇧G',
      available: isGrouped(board),
      run: () => ungroup(board),
    },
    {
      id: 'board.delete',
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: !isLocked,
      // Offered for a mixed selection too, where the locked elements are left standing.
      run: () => removeSelected(board),
    },
  ]
}

/** How an element is called where it is spoken of. */
export const kindName = ({ type }: Pick<BoardElement, 'type'>): string =>
  kinds.get(type)?.label ?? type
