import type { Row } from '#core/data/client.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { readText } from '#lib/read.ts'
import type { SlideBackground, SlideElement } from '../model/slide.ts'

export type Slide = Omit<Row<'deckora_slides'>, 'elements' | 'background'> & {
  /** The lowest first. */
  elements: readonly SlideElement[]
  background: SlideBackground | null
}

/** What lies on a slide, or in a group on it, is merged by the fields of each element, down to a word in its text. */
const elementFields = ['elements.*', 'elements.*.content.children.*']
const fieldsOf = (...names: string[]) =>
  elementFields.flatMap((at) => names.map((name) => `${at}.${name}`))

/** The slides of a deck in their order. */
export const keptSlides = keptTable({
  table: 'deckora_slides',
  scope: 'presentation_id',
  fields: ['position', 'elements', 'background', 'transition', 'notes'],
  parts: { elements: 6 },
  latestWins: ['position', 'transition', ...fieldsOf('locked', 'animation')],
  // Or whoever returns from the train scatters what the others arranged.
  givesWay: ['background', ...fieldsOf('x', 'y', 'width', 'height', 'rotation', 'style')],
  together: elementFields.map((at) => [`${at}.x`, `${at}.y`] as const) as never,
  texts: ['notes', ...fieldsOf('content.text', 'content.code', 'content.label')] as never,
  ordered: fieldsOf('content.rows', 'content.data') as never,
  order: (a, b) => a.position - b.position,
  nameOf: ({ elements }) => {
    const texts = (elements as unknown as SlideElement[]).map(({ content }) =>
      readText(content?.text, '').trim(),
    )
    return texts.find(Boolean)?.slice(0, 60) || 'Slide'
  },
} as Parameters<typeof keptTable<'deckora_slides'>>[0]) as unknown as KeptListKind<Slide>

export function newSlide(
  presentationId: string,
  position: number,
  fields: Partial<Slide> = {},
): Slide {
  const now = new Date().toISOString()
  return {
    id: crypto.randomUUID(),
    presentation_id: presentationId,
    position,
    elements: [],
    background: null,
    transition: 'none',
    notes: '',
    created_at: now,
    updated_at: now,
    ...fields,
  }
}
