import type { Json } from '#core/data/client.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { fenceFormulas, withDrawings } from '#lib/richText/markdownFormulas.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'
import { blocksToEditorDoc, markdownToBlocks } from './JotwellContent.ts'
import type { Page } from './pageTree.ts'
import type { PageTree } from './usePageTree.ts'

/** Makes a page from a Markdown file, below another page or at the top. */
export function importPage(
  text: string,
  createPage: PageTree['createPage'],
  parentId: string | null = null,
): Promise<Page | null> {
  const { title, icon, blocks } = markdownToBlocks(fenceFormulas(text.replace(/\r\n?/g, '\n')))
  const content_tiptap = withDrawings(
    blocksToEditorDoc(blocks, { isNested: true }),
  ) as unknown as Json
  return createPage(title, parentId, icon, { content_tiptap })
}

/** A page as Markdown, its links to other pages included. */
export function pageMarkdown(page: Page, document: RichDocument, pages: readonly Page[]): string {
  const wordsOf = (node: RichNode) => {
    if (node.type !== 'pageLink' && node.type !== 'pageMention') return undefined
    const id = textAttribute(node, 'pageId')
    const title = pages.find((other) => other.id === id)?.title ?? 'Untitled'
    return `[${title}](/jotwell/${id})`
  }
  const title = [page.icon, page.title].filter(Boolean).join(' ')
  return `# ${title}\n\n${toMarkdown(document, { wordsOf })}`
}
