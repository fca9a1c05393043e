import type { Box } from '#lib/shapes/box.ts'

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
}

export const slideWidth = 1920
export const slideHeight = 1080
export const slideBox = { x: 0, y: 0, width: slideWidth, height: slideHeight }

/** With ids of their own, also for what stands in groups. Connectors go on to join what they joined. */
export function placed(elements: readonly (NewElement & { id?: string })[]): SlideElement[] {
  const ids = new Map(elements.flatMap(({ id }) => (id ? [[id, crypto.randomUUID()]] : [])))
  const now = (id: unknown) => ids.get(id as string) ?? id
  return elements.map((element): SlideElement => {
    const { content } = element
    const children = content.children as SlideElement[] | undefined
    return {
      ...element,
      id: (element.id && ids.get(element.id)) || crypto.randomUUID(),
      content: {
        ...content,
        ...(Array.isArray(children) && { children: placed(children) }),
        ...(element.type === 'connector' && {
          sourceId: now(content.sourceId),
          targetId: now(content.targetId),
        }),
      },
    }
  })
}
