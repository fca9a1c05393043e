import { isObject } from '#lib/read.ts'
import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { toMarkdown } from '#lib/richText/toMarkdown.ts'
import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'

interface ReadPage {
  id: string
  workspaceId: string
  title: string
  /** Its text as Markdown. */
  text: string
}

/** A picture's own address says nothing to a model, and may hold the whole picture. */
const wordsOf = (node: RichNode) =>
  node.type === 'image' ? `[picture: ${textAttribute(node, 'alt') ?? ''}]` : undefined

/** A page with the caller's own rights: of one that they can't read, a model learns nothing either. */
export async function readPage({ db }: Caller, pageId: string): Promise<ReadPage> {
  const data = dataOf(
    await db
      .from('pages')
      .select('id, workspace_id, title, content_tiptap')
      .eq('id', pageId)
      .maybeSingle(),
  )
  if (!data) throw new Refusal(404, 'not_found', 'This page is not open to you.')
  const document = data.content_tiptap
  return {
    id: data.id,
    workspaceId: data.workspace_id,
    title: data.title,
    text: isObject(document) ? toMarkdown(document as unknown as RichDocument, { wordsOf }) : '',
  }
}
