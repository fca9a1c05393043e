import type { RichDocument } from '#lib/richText/document.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { type OutsideLink, openLink } from '../outside/links.ts'
import { Refusal } from '../reply.ts'

/**
 * The page that a link opens, and no other. One in the trash is not there, nor is a private one whose owner
 * has left: nobody else could see the link and end it.
 */
export async function openSharedPage(host: FunctionHost, token: string) {
  const link = await openLink<OutsideLink & { page_id: string }>(host, 'page', token)
  const db = asService(host)
  const page = dataOf(
    await db
      .from('pages')
      .select(
        'id, workspace_id, title, icon, description, cover_url, content_tiptap, updated_at, private_to',
      )
      .eq('id', link.page_id)
      .is('deleted_at', null)
      .maybeSingle(),
  )
  const isThere =
    page && (!page.private_to || (await isEditor(db, page.workspace_id, page.private_to)))
  if (!isThere) throw new Refusal(404, 'not_found', 'This page isn’t there any more.')
  return { ...page, document: page.content_tiptap as unknown as RichDocument | null }
}

async function isEditor(db: Client, workspaceId: string, userId: string): Promise<boolean> {
  const data = dataOf(
    await db
      .from('workspace_members')
      .select('role')
      .eq('workspace_id', workspaceId)
      .eq('user_id', userId)
      .maybeSingle(),
  )
  return data !== null && data.role !== 'viewer' && data.role !== 'guest'
}
