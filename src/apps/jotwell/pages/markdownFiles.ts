import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { fenceFormulas, withDrawings } from '#lib/richText/markdownFormulas.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'
import { blocksToEditorDoc, markdownToBlocks } from './JotwellContent.ts'
import type { Page } from './pageTree.ts'

/** What a Markdown file holds, as a page. */
export function readMarkdownPage(text: string) {
  const { title, icon, blocks } = markdownToBlocks(fenceFormulas(text.replace(/\r\n?/g, '\n')))
  return { title, icon, document: withDrawings(blocksToEditorDoc(blocks, { isNested: true })) }
}

/** A page as Markdown, its links to other pages included. */
export function pageMarkdown(page: Page, document: RichDocument, pages: readonly Page[]): string {
  const wordsOf = (node: RichNode) => {
    if (node.type !== 'pageLink' && node.type !== 'pageMention') return undefined
    const id = textAttribute(node, 'pageId')
    const title = pages.find((other) => other.id === id)?.title ?? 'Untitled'
    return `[${title}](/jotwell/${id})`
  }
  const text = toMarkdown(document, { wordsOf })
  // A sign stands in the title; the name of an icon would only be read there.
  if (page.icon && !/\P{ASCII}/u.test(page.icon)) {
    return `---\nicon: ${page.icon}\n---\n\n# ${page.title}\n\n${text}`
  }
  return `# ${[page.icon, page.title].filter(Boolean).join(' ')}\n\n${text}`
}
