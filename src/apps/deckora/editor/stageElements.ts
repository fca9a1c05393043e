/*
 * Translates between a slide's stored elements and those the stage works with. Children are stored
 * relative to their group, but while it is entered the stage has them in the slide's coordinates,
 * so one way adds the group's corner and the way back takes it off. Groups are then fitted to
 * their children again. Nothing is changed in place: new objects are made, and old ones are kept
 * where possible so that they needn't be redrawn.
 */
import type { KeptChange } from '#core/live/keptChange.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { readNumber, readText } from '#lib/read.ts'
import { type Box, boundsOf, boxBetween } from '#lib/shapes/box.ts'
import { connectorWay } from '../elements/connectors.tsx'
import { childrenOf, type SlideElement, standingById, standingIn } from '../model/slide.ts'

/** A connector has no place of its own: it is where the two elements are that it joins. */
function standing(element: SlideElement, all: ReadonlyMap<string, SlideElement>): SlideElement[] {
  if (element.type !== 'connector') return [element]
  const source = all.get(readText(element.content.sourceId, ''))
  const target = all.get(readText(element.content.targetId, ''))
  // A connector that lacks one of its ends has nowhere to stand, and is left out of the stage.
  if (!source || !target) return []
  const { start, end } = connectorWay(element, source, target)
  return [{ ...element, ...boxBetween(start, end), rotation: 0 }]
}

/** What can be selected and moved: the slide's elements, or those of the group that was entered. */
export function stageElements(
  elements: readonly SlideElement[],
  groupId: string | undefined,
): readonly SlideElement[] {
  const group = groupId ? elements.find(({ id }) => id === groupId) : undefined
  const children = group ? childrenOf(group) : []
  // A group that is gone or empty counts as not entered, here and in `withStageChange`, so both
  // always speak of the same elements.
  if (group && children.length) {
    return children.map((child) => ({ ...child, x: child.x + group.x, y: child.y + group.y }))
  }
  if (!elements.some(({ type }) => type === 'connector')) return elements
  const byId = standingById(elements)
  return elements.flatMap((element) => standing(element, byId))
}

/**
 * Only numbers at the top level are rounded; those within `style` or `content` pass as they are.
 */
const whole = (fields: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(
    Object.entries(fields).map(([key, value]) => [
      key,
      typeof value === 'number' ? Math.round(value) : value,
    ]),
  )

/**
 * `from` is the corner the stored places are counted from: the group's, or zero for the slide.
 * With a group at 200, a child dropped at 230 is stored as 30.
 */
function applied(
  elements: readonly SlideElement[],
  { added = [], removed = [], changed }: KeptChange<SlideElement>,
  from: { x: number; y: number },
): SlideElement[] {
  const gone = new Set(removed)
  const own = elements
    .filter(({ id }) => !gone.has(id))
    .map((element) => {
      const fields = changed?.get(element.id)
      if (!fields) return element
      // Place is kept apart from the other fields, because only it is counted from that corner. An
      // x or y that isn't in the change stays as stored.
      const { x, y, ...others } = whole(fields)
      return {
        ...element,
        ...others,
        ...(x !== undefined && { x: readNumber(x, 0) - from.x }),
        ...(y !== undefined && { y: readNumber(y, 0) - from.y }),
      }
    })
  const fresh = added.map((element) => ({
    ...element,
    x: Math.round(element.x) - from.x,
    y: Math.round(element.y) - from.y,
  }))
  return [...own, ...fresh]
}

/** A group with other elements in it, as large as these need it. They stay where they are seen. */
export function withChildren(group: SlideElement, children: readonly SlideElement[]): SlideElement {
  const bounds = boundsOf(children)
  // Without children there are no bounds to fit, and the group stays as it was.
  if (!bounds) return group
  const [x, y] = [Math.round(bounds.x), Math.round(bounds.y)]
  const [width, height] = [Math.round(bounds.width), Math.round(bounds.height)]
  // The children go back by as much as the frame moves. With the leftmost at -10 all move 10 to
  // the right, and the frame of an unturned group at 200 begins at 190.
  const moved = children.map((child) => ({ ...child, x: child.x - x, y: child.y - y }))
  const own = x || y ? moved : children
  // The new frame is reckoned like a child of the old group, so that the group's own rotation
  // counts. Only place and size are taken from it; the rotation stays the group's.
  const frame = standingIn(group, { ...group, x, y, width, height, rotation: 0 })
  return { ...group, ...placeOf(frame), content: { ...group.content, children: own } }
}

const placeOf = ({ x, y, width, height }: SlideElement) => ({ x, y, width, height })

/** The slide's elements after what was done on the stage. */
export function withStageChange(
  elements: readonly SlideElement[],
  groupId: string | undefined,
  change: KeptChange<SlideElement>,
): readonly SlideElement[] {
  const group = groupId ? elements.find(({ id }) => id === groupId) : undefined
  if (!group || !childrenOf(group).length) return applied(elements, change, { x: 0, y: 0 })
  const children = applied(childrenOf(group), change, group)
  return elements.map((element) => (element === group ? withChildren(group, children) : element))
}

/** What stands in a group grows with it, its letters too. */
export function resizedChildren(
  group: SlideElement,
  { width, height }: Box,
): Partial<SlideElement> {
  const [sx, sy] = [width / group.width, height / group.height]
  // Letters and corners have one size, so they follow the smaller factor. From 200 by 100 to 400
  // by 150 the factors are 2 and 1.5, and a font size of 15 becomes 22.5.
  const scale = Math.min(sx, sy)
  const grow = (child: SlideElement): SlideElement => {
    const { style, content } = child
    const sizes = ['fontSize', 'shapeTextSize', 'borderRadius'].filter(
      (key) => typeof style[key] === 'number',
    )
    // Groups within the group grow by the same factors, down to the innermost.
    const children = childrenOf(child)
    return {
      ...child,
      x: Math.round(child.x * sx),
      y: Math.round(child.y * sy),
      width: Math.max(1, Math.round(child.width * sx)),
      height: Math.max(1, Math.round(child.height * sy)),
      style: {
        ...style,
        ...Object.fromEntries(
          sizes.map((key) => [key, Math.round(10 * (style[key] as number) * scale) / 10]),
        ),
      },
      ...(children.length && { content: { ...content, children: children.map(grow) } }),
    }
  }
  return { content: { ...group.content, children: childrenOf(group).map(grow) } }
}

/** Elements that are as they were stay the same objects, and needn't be drawn anew after each answer of the server. */
export function keepSame(): (elements: readonly SlideElement[]) => readonly SlideElement[] {
  // Held between calls, so the function must be made once and used again; a new one knows nothing
  // of earlier elements.
  let held: readonly SlideElement[] = []
  return (elements) => {
    if (elements === held) return held
    const before = new Map(held.map((element) => [element.id, element]))
    const next = elements.map((element) => {
      const known = before.get(element.id)
      return known && sameCell(known, element) ? known : element
    })
    // With the same elements in the same order even the list stays the same object. Another order
    // or number gives a new list of mostly old objects.
    const isSame = next.length === held.length && next.every((element, i) => element === held[i])
    if (!isSame) held = next
    return held
  }
}
