import type { RichDocument } from '#lib/richText/document.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import clauses from './clauses.md?raw'
import type { ContentCategory } from './contentCategories.ts'

export interface LibraryEntry {
  id: string
  title: string
  category: ContentCategory
  content: RichDocument
  /** False for those that come with the app. */
  isOwn: boolean
}

/** Passages that most documents need, each under a line such as "# legal: Confidentiality". */
export const usualEntries: readonly LibraryEntry[] = clauses
  .split(/^# /m)
  .slice(1)
  .map((text) => {
    const [, category = '', title = '', body = ''] = /^(\w+): (.*)\n([\s\S]*)$/.exec(text) ?? []
    return {
      id: title,
      title,
      category: category as ContentCategory,
      content: withVariables(fromMarkdown(body)),
      isOwn: false,
    }
  })
