import { emptyDocument, type RichDocument, type RichNode } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { fenceFormulas, withDrawings } from '#lib/richText/markdownFormulas.ts'
import { blocksToEditorDoc, markdownToBlocks } from '../../pages/JotwellContent.ts'

/**
 * What the assistant wrote, as a page holds it. Its pictures become links: loaded, their addresses could
 * carry what it has read to whoever owns them.
 */
export function answerDocument(markdown: string): RichDocument {
  const text = markdown.replace(/\r\n?/g, '\n')
  if (!text.trim()) return emptyDocument
  try {
    const { blocks } = markdownToBlocks(fenceFormulas(text), { keepFirstH1: true })
    return withoutPictures(withDrawings(blocksToEditorDoc(blocks, { isNested: true })))
  } catch (error) {
    console.error('An answer could not be read as Markdown:', error)
    return { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] }
  }
}

/** A passage that the assistant wrote anew: letters such as those of "MAX_FILE_SIZE" are all there afterwards. */
export const passageDocument = (markdown: string): RichDocument =>
  withoutPictures(withDrawings(fromMarkdown(fenceFormulas(markdown.replace(/\r\n?/g, '\n')))))

function withoutPictures(node: RichNode): RichNode {
  if (node.type !== 'image') {
    return node.content ? { ...node, content: node.content.map(withoutPictures) } : node
  }
  const href = String(node.attrs?.src ?? '')
  const text = String(node.attrs?.alt || href || 'picture')
  const marks = /^https?:/i.test(href) ? [{ type: 'link', attrs: { href } }] : undefined
  return { type: 'paragraph', content: [{ type: 'text', text, ...(marks && { marks }) }] }
}
