import type { RichDocument } from '#lib/richText/document.ts'
import { asService } from '../clients.ts'
import type { FunctionHost } from '../host.ts'
import { type OutsideLink, openLink } from '../outside/links.ts'
import { Refusal } from '../reply.ts'

/** The page that a link opens, and no other. One in the trash is not there. */
export async function openSharedPage(host: FunctionHost, token: string) {
  const link = await openLink<OutsideLink & { page_id: string }>(host, 'page', token)
  const { data: page, error } = await asService(host)
    .from('pages')
    .select('id, workspace_id, title, icon, description, cover_url, content_tiptap, updated_at')
    .eq('id', link.page_id)
    .is('deleted_at', null)
    .maybeSingle()
  if (error) throw error
  if (!page) throw new Refusal(404, 'not_found', 'This page isn’t there any more.')
  return { ...page, document: page.content_tiptap as unknown as RichDocument | null }
}
