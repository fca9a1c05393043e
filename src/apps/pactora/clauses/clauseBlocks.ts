import type { RichNode } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'

/** A clause's text as blocks of a document: its paragraphs and lists, and its "{{names}}" as variables. */
export const clauseBlocks = (body: string): RichNode[] =>
  withVariables(fromMarkdown(body)).content ?? []
