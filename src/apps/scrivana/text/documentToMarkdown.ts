import { storedFileOf } from '#core/richText/blocks/media/fileAddress.ts'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'

/** The pictures of a document by their nodes, as addresses that hold them whole. */
type Pictures = ReadonlyMap<RichNode | string, string>

/**
 * A document as Markdown that can leave this workspace: its pictures stand in the text, and of other stored
 * files only the names, since nobody outside can open their addresses.
 */
export function documentToMarkdown(
  document: RichNode | null | undefined,
  pictures?: Pictures,
): string {
  const wordsOf = (node: RichNode) => {
    if (node.type === 'variable') return `{{${textAttribute(node, 'variableName') ?? ''}}}`
    // A field to fill in has no form in Markdown.
    if (node.type === 'formField' || node.type === 'pageBreak') return ''
    const picture = pictures?.get(node)
    const name = textAttribute(node, 'alt') ?? textAttribute(node, 'name') ?? ''
    if (picture) return `![${name}](${picture})`
    return storedFileOf(node.attrs ?? {}) ? name : undefined
  }
  return document ? toMarkdown(document, { wordsOf }) : ''
}
