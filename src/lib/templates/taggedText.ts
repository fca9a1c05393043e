import { type RichMark, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { isVariable } from './variable.ts'

/** A line of a text as a translator gets it, with what its tags stand for. */
interface Tagged {
  text: string
  /** By the number of the tag: how the words in it look, or what stands alone there. */
  tags: (RichMark[] | RichNode)[]
  fields: Map<string, RichNode>
}

const keyOf = (node: RichNode) => textAttribute(node, 'key') ?? ''

/** "Read **this**, {{client_name}}" becomes "Read <1>this</1>, {{client_name}}". */
export function toTagged(line: readonly RichNode[]): Tagged {
  const tags: Tagged['tags'] = []
  const fields: Tagged['fields'] = new Map()
  const text = line.map((node) => {
    if (isVariable(node)) {
      fields.set(keyOf(node), node)
      return `{{${keyOf(node)}}}`
    }
    if (node.type === 'text' && !node.marks?.length) return node.text ?? ''
    const number = tags.push(node.type === 'text' ? (node.marks ?? []) : node)
    return node.type === 'text' ? `<${number}>${node.text ?? ''}</${number}>` : `<${number}/>`
  })
  return { text: text.join(''), tags, fields }
}

const none: RichMark[] = []

/** The translated line with its formatting and fields back in it. */
export function fromTagged(translated: string, { tags, fields }: Tagged): RichNode[] {
  const line: RichNode[] = []
  let marks = none
  for (const part of translated.split(/(<\/?\d+\/?>|\{\{[^{}]+\}\})/)) {
    const tag = tags[Number(/^<\/?(\d+)\/?>$/.exec(part)?.[1]) - 1]
    const field = fields.get(/^\{\{([^{}]+)\}\}$/.exec(part)?.[1] ?? '')
    if (Array.isArray(tag)) marks = part.startsWith('</') ? none : tag
    else if (tag ?? field) line.push((tag ?? field)!)
    else if (part) {
      const last = line.at(-1)
      // A field that was typed as text is a part of it.
      if (last?.type === 'text' && (last.marks ?? none) === marks) last.text += part
      else line.push({ type: 'text', text: part, ...(marks !== none && { marks }) })
    }
  }
  return line
}

const isLine = ({ content }: RichNode) =>
  content?.some((child) => child.type === 'text' || isVariable(child)) ?? false

/** Every line of these blocks, in the order in which they stand. */
export const linesIn = (blocks: readonly RichNode[]): Tagged[] =>
  blocks.flatMap((block) =>
    isLine(block) ? [toTagged(block.content ?? [])] : linesIn(block.content ?? []),
  )

/** The same blocks with other words for their lines, by the tagged text. */
export const withLines = (
  blocks: readonly RichNode[],
  wordsFor: (text: string) => string | undefined,
): RichNode[] =>
  blocks.map((block) => {
    if (!isLine(block)) {
      return block.content ? { ...block, content: withLines(block.content, wordsFor) } : block
    }
    const line = toTagged(block.content ?? [])
    const words = wordsFor(line.text)
    return words === undefined ? block : { ...block, content: fromTagged(words, line) }
  })
