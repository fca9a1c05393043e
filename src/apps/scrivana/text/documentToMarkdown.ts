import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'

/** A field to fill in has no form in Markdown. */
const wordsOf = (node: RichNode) =>
  node.type === 'variable'
    ? `{{${textAttribute(node, 'variableName') ?? ''}}}`
    : node.type === 'formField' || node.type === 'pageBreak'
      ? ''
      : undefined

export const documentToMarkdown = (document: RichNode | null | undefined): string =>
  document ? toMarkdown(document, { wordsOf }) : ''
