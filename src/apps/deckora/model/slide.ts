import { type Box, placedIn } from '#lib/shapes/box.ts'

export type Values = Record<string, unknown>

/** How an element comes and goes while the deck is shown. */
export interface ElementAnimation {
  /** Absent or "none" for one that is simply there. */
  type?: string
  exitType?: string
  /** Its place in the slide's order of appearance, from 0. */
  buildOrder?: number
  /** In seconds. */
  delay?: number
  duration?: number
}

/** One thing on a slide, in units of which a slide has 1920 by 1080. What `content` and `style` hold goes by its type. */
export interface SlideElement extends Box {
  id: string
  type: string
  /** In degrees, clockwise. */
  rotation: number
  locked: boolean
  content: Values
  style: Values
  animation?: ElementAnimation
}

/** An element before it stands on a slide. */
export type NewElement = Omit<SlideElement, 'id'>

export interface SlideBackground {
  type: 'solid' | 'gradient' | 'image'
  value: string
}

/** What a template or a layout says of a slide. */
export interface SlidePlan {
  elements: readonly NewElement[]
  background?: SlideBackground | null
  notes?: string
  transition?: string
}

export const slideWidth = 1920
export const slideHeight = 1080
export const slideBox = { x: 0, y: 0, width: slideWidth, height: slideHeight }

export const childrenOf = ({ content }: Pick<SlideElement, 'content'>): readonly SlideElement[] =>
  Array.isArray(content.children) ? (content.children as SlideElement[]) : []

/** Where something in a group, which may be turned, stands on the slide. */
export function standingIn(group: SlideElement, child: SlideElement): SlideElement {
  const { x, y, rotation } = placedIn(group, child)
  return { ...child, x: Math.round(x), y: Math.round(y), rotation }
}

/** Everything on a slide by its id, and what stands in its groups as it is seen. */
export function standingById(elements: readonly SlideElement[]): Map<string, SlideElement> {
  const all = new Map<string, SlideElement>()
  const visit = (element: SlideElement) => {
    all.set(element.id, element)
    for (const child of childrenOf(element)) visit(standingIn(element, child))
  }
  elements.forEach(visit)
  return all
}

function newIds(elements: readonly { id?: string; content: Values }[], ids = new Map()) {
  for (const { id, content } of elements) {
    if (id) ids.set(id, crypto.randomUUID())
    if (Array.isArray(content.children)) newIds(content.children, ids)
  }
  return ids as Map<string, string>
}

/**
 * With ids of their own, also for what stands in groups. Connectors go on to join what they joined. Files from elsewhere
 * may call two things alike: the first keeps the name.
 */
export function placed(
  elements: readonly (NewElement & { id?: string })[],
  ids = newIds(elements),
  taken = new Set<string>(),
): SlideElement[] {
  const now = (id: unknown) => ids.get(id as string) ?? id
  return elements.map((element): SlideElement => {
    const { content } = element
    const children = content.children as SlideElement[] | undefined
    const known = element.id && ids.get(element.id)
    const id = known && !taken.has(known) ? known : crypto.randomUUID()
    taken.add(id)
    return {
      ...element,
      id,
      content: {
        ...content,
        ...(Array.isArray(children) && { children: placed(children, ids, taken) }),
        ...(element.type === 'connector' && {
          sourceId: now(content.sourceId),
          targetId: now(content.targetId),
        }),
      },
    }
  })
}
