import { isObject, type JsonObject, readList, readObject, readText } from '#lib/read.ts'

/** A piece of a newsletter. What it holds depends on its type. */
export interface EmailBlock {
  id: string
  type: string
  content: JsonObject
}

export const blockTypes = [
  { type: 'header', label: 'Heading', content: { text: 'Your heading' } },
  { type: 'text', label: 'Text', content: { text: '' } },
  { type: 'image', label: 'Image', content: { url: '', alt: '' } },
  { type: 'button', label: 'Button', content: { text: 'Click Here', url: '', color: '#e11d48' } },
  { type: 'divider', label: 'Divider', content: {} },
  { type: 'spacer', label: 'Space', content: { height: 24 } },
  { type: 'columns', label: 'Columns', content: { columns: ['', ''] } },
  { type: 'social', label: 'Social links', content: { links: {} } },
  { type: 'html', label: 'HTML', content: { html: '' } },
  { type: 'dynamic', label: 'Dynamic text', content: { rule_id: '', text: '' } },
] as const

/** The blocks of a stored campaign, template or version, whatever else stands there. */
export const readBlocks = (content: unknown): EmailBlock[] =>
  readList(readObject(content).blocks)
    .filter(isObject)
    .map(({ id, type, content: held }, place) => ({
      id: readText(id, `block-${place}`),
      type: readText(type, 'text'),
      // A snippet's may be a plain text.
      content: isObject(held) ? held : { text: String(held ?? '') },
    }))

/** What stands for the dynamic texts where nobody in particular reads them: in the preview and in test mails. */
export const usualTexts = (content: unknown): JsonObject =>
  Object.fromEntries(
    readBlocks(content)
      .filter(({ type }) => type === 'dynamic')
      .map((block) => [`rule ${readText(block.content.rule_id, '')}`, block.content.text]),
  )
