/*
 * Turns the stored lists of a landing page into sections and back, and says what each type asks
 * for and begins with. In storage, types and contents are two lists that belong together by place
 * alone, so they have to be read and written as a pair.
 */
import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'

/** What a section says. Its type stands in a list of its own, in the same order. */
export interface LandingSection {
  /**
   * Stays with the section when it moves, since storing writes it into the content.
   */
  id: string
  type: string
  content: JsonObject
}

/** The types of sections beside one another, and what each of them says. */
export const readSections = (types: unknown, contents: unknown): LandingSection[] => {
  // A content that is missing for its type is read through readObject like the others, so the
  // number of types decides how many sections there are.
  const said = readList(contents)
  return readList(types).map((type, place) => {
    const content = readObject(said[place])
    // Without a stored id the place stands in: the third section becomes “section-2”. The next
    // storing keeps that id, even if the section has moved by then.
    return { id: readText(content.id, '') || `section-${place}`, type: String(type), content }
  })
}

/**
 * The id comes after the content, so the section's own wins over one inside it.
 */
export const storedSections = (sections: readonly LandingSection[]) => ({
  sections: JSON.stringify(sections.map(({ type }) => type)),
  contents: sections.map(({ id, content }) => ({ ...content, id })),
})

interface SectionField {
  key: string
  label: string
  /**
   * Left out for a single line of text.
   */
  kind?: 'long' | 'picture' | 'form' | 'items' | 'link'
}

const heading: SectionField = { key: 'heading', label: 'Heading' }
const text: SectionField = { key: 'text', label: 'Text', kind: 'long' }
const button: SectionField[] = [
  { key: 'button', label: 'Button' },
  { key: 'url', label: 'Where it leads', kind: 'link' },
]

/** What a section of each type asks for, and begins with. */
export const sectionFields: Record<string, { fields: SectionField[]; content: JsonObject }> = {
  hero: {
    fields: [heading, text, ...button, { key: 'image', label: 'Picture', kind: 'picture' }],
    content: { heading: 'What you offer, in one line', text: 'And why somebody would want it.' },
  },
  features: {
    fields: [heading, { key: 'items', label: 'Points', kind: 'items' }],
    content: {
      heading: 'What you get',
      items: [
        { title: 'First', text: 'What it does for you.' },
        { title: 'Second', text: 'What it does for you.' },
        { title: 'Third', text: 'What it does for you.' },
      ],
    },
  },
  text: { fields: [heading, text], content: { heading: '', text: 'Your text.' } },
  image: {
    fields: [
      { key: 'image', label: 'Picture', kind: 'picture' },
      { key: 'text', label: 'What it shows' },
    ],
    content: {},
  },
  quote: {
    fields: [text, { key: 'heading', label: 'Who says so' }],
    content: { text: 'What a customer says.', heading: 'Their name' },
  },
  form: {
    fields: [{ key: 'form_id', label: 'Form', kind: 'form' }],
    content: {},
  },
  cta: {
    fields: [heading, ...button],
    content: { heading: 'Ready to begin?', button: 'Begin', url: '' },
  },
}

/** The first text that still stands as the section began, if any does. */
export const sampleIn = (sections: readonly LandingSection[]): string | undefined =>
  sections
    .flatMap(({ type, content }) => {
      const begun = sectionFields[type]?.content ?? {}
      // Empty samples are dropped, or a heading left blank would count as untouched.
      const samples = ['heading', 'text'].flatMap((key) => readText(begun[key], '') || [])
      const points = itemsOf(begun).map(({ text }) => text)
      const said = [content.heading, content.text, ...itemsOf(content).map(({ text }) => text)]
      // Only exact matches count. A hero that still says “What you offer, in one line” is found;
      // titles of points and words on buttons aren't compared.
      return said.filter((words) => [...samples, ...points].includes(readText(words, '')))
    })
    .map(String)[0]

/**
 * The copy is shallow: sample points are shared with sectionFields, so they must be replaced and
 * never changed in place.
 */
export const newSection = (type: string): LandingSection => ({
  id: crypto.randomUUID(),
  type,
  content: { ...sectionFields[type]?.content },
})

/**
 * Always gives a list that can be drawn: entries that aren't objects fall out, and of the others
 * only title and text remain.
 */
export const itemsOf = (content: JsonObject) =>
  readList(content.items)
    .filter(isObject)
    .map((item) => ({ title: readText(item.title, ''), text: readText(item.text, '') }))

/**
 * The sections name types from sectionFields, in the order in which a new page gets them.
 */
export const landingTemplates: Record<string, { label: string; sections: readonly string[] }> = {
  blank: { label: 'Blank', sections: [] },
  sign_up: { label: 'Sign up', sections: ['hero', 'features', 'form'] },
  launch: { label: 'Launch', sections: ['hero', 'features', 'quote', 'cta'] },
  event: { label: 'Event', sections: ['hero', 'text', 'form'] },
}
