import type { Editor } from '@tiptap/core'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { splitTexts } from '#lib/richText/splitTexts.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'

export interface Place {
  from: number
  to: number
}

/** How an app's texts are read from Markdown, and written as such. */
export interface PassageKit {
  read: (markdown: string) => RichDocument
  /** What says itself in words that `read` knows, such as a variable. */
  wordsOf?: (node: RichNode) => string | undefined
}

/** A part of a text as a model is given it. */
export interface Passage {
  /** Markdown. A signing field, a picture and whatever else it has no words for stand as "{formField-1}". */
  text: string
  /** What was marked. */
  content: readonly RichNode[]
  document: RichDocument
  /** The words for each thing that is no text. */
  names: ReadonlyMap<RichNode, string>
  /** Those that a new text must not lose, by their names. */
  kept: ReadonlyMap<string, RichNode>
}

const contentAt = ({ state }: Editor, { from, to }: Place) =>
  (state.doc.slice(from, to).content.toJSON() ?? []) as RichNode[]

export function readPassage(editor: Editor, place: Place, kit: PassageKit): Passage {
  const { nodes } = editor.schema
  const content = contentAt(editor, place)
  const isInLine = nodes[content[0]?.type ?? '']?.isInline
  const document = { type: 'doc', content: isInLine ? [{ type: 'paragraph', content }] : content }

  const names = new Map<RichNode, string>()
  const kept = new Map<string, RichNode>()
  const named = (node: RichNode): RichNode => {
    const type = nodes[node.type]
    const words = kit.wordsOf?.(node) ?? (node.type === 'hardBreak' ? '\n' : undefined)
    if (words !== undefined || (type?.isLeaf && !type.isText && node.type !== 'horizontalRule')) {
      const name = words ?? `{${node.type}-${kept.size + 1}}`
      names.set(node, name)
      if (words === undefined) kept.set(name, node)
      const text = { type: 'text', text: name, ...(node.marks && { marks: node.marks }) }
      return type?.isInline ? text : { type: 'paragraph', content: [text] }
    }
    // Its box has a form of its own in each app's Markdown.
    const own = node.type === 'callout' ? { type: 'paragraph' } : node
    return node.content ? { ...own, content: node.content.map(named) } : own
  }
  return { text: toMarkdown(named(document)).trim(), content, document, names, kept }
}

/** Whether a passage still says what a model was given. */
export const isAsItWas = (editor: Editor, place: Place, { content }: Passage): boolean =>
  place.from <= place.to &&
  place.to <= editor.state.doc.content.size &&
  JSON.stringify(contentAt(editor, place)) === JSON.stringify(content)

const namePattern = /\{[A-Za-z]+-\d+\}/g

/** An answer for people to look at: what stands for a thing says which one. */
export const shownAnswer = (answer: string, { kept }: Passage): string =>
  answer.replace(namePattern, (name) => {
    const { type, attrs = {} } = kept.get(name) ?? {}
    const label = attrs.label || attrs.name || attrs.alt || attrs.title
    return type ? `[${label || type.replace(/(?=[A-Z])/g, ' ').toLowerCase()}]` : name
  })

/** Puts the things themselves where an answer names them. Blocks come out of the line in which they were named. */
export function withKept(editor: Editor, node: RichNode, { kept }: Passage): RichNode {
  const isBlock = ({ type }: RichNode) => editor.schema.nodes[type]?.isBlock
  const lift = (held: RichNode): RichNode => {
    const content = held.content?.flatMap((child): RichNode[] => {
      if (!editor.schema.nodes[child.type]?.isTextblock) return [lift(child)]
      const inside = child.content ?? []
      const blocks = inside.filter(isBlock)
      if (blocks.length === 0) return [child]
      const line = { ...child, content: inside.filter((part) => !isBlock(part)) }
      // The items of a list begin with a line, even an empty one.
      const hasLine = line.content.length > 0 || /Item$/.test(held.type)
      return [...(hasLine ? [line] : []), ...blocks]
    })
    return content ? { ...held, content } : held
  }
  return lift(splitTexts(node, namePattern, ([name]) => kept.get(name)))
}
