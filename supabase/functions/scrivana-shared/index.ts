import { z } from 'zod'
import { documentValues } from '#lib/documents/recipientVariables.ts'
import type { SharedDocument } from '#lib/documents/sharedDocument.ts'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { signFiles } from '../_shared/files/signFiles.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ token: z.string().max(200) })

interface DocumentLink extends OutsideLink {
  document_id: string
  can_download: boolean
}

/**
 * A shared document as its readers get it: with its variables filled in and without the parts whose
 * condition doesn't hold, which must not be found in the answer either.
 */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  const link = await openLink<DocumentLink>(host, 'scrivana', token)
  const db = asService(host)
  const [document, recipients, files, shared] = await Promise.all([
    db
      .from('scrivana_documents')
      .select('title, content, variables, page_size, margin_size, watermark, created_by')
      .eq('id', link.document_id)
      .single(),
    db
      .from('scrivana_recipients')
      .select('name, email, role')
      .eq('document_id', link.document_id)
      .order('created_at')
      .order('id'),
    db.rpc('files_of_document', { p_document_id: link.document_id }),
    db.rpc('shared_text', { p_link_id: link.id }),
  ])
  const failure = document.error ?? recipients.error ?? files.error ?? shared.error
  if (failure) throw failure
  const { content: latest, variables: latestValues, created_by, ...setup } = document.data!
  // The text of another app's record is shown as it stood when it was shared.
  const { content, variables } = (shared.data as Pick<
    NonNullable<typeof document.data>,
    'content' | 'variables'
  > | null) ?? { content: latest, variables: latestValues }
  const branding = dataOf(
    await db
      .from('booking_page_branding')
      .select(
        'logo_url, primary_color, accent_color, footer_text, hide_powered_by, document_font, document_company_name',
      )
      .eq('user_id', created_by ?? '00000000-0000-0000-0000-000000000000')
      .maybeSingle(),
  )
  await db.rpc('count_scrivana_view', { p_link_id: link.id })

  const values = documentValues(variables as Variables, recipients.data ?? [])
  const held = files.data ?? []
  const filled = fillIn((content ?? emptyDocument) as unknown as RichDocument, values)
  const answer: SharedDocument = {
    ...setup,
    content: signFiles(host, (path) => held.includes(path), filled),
    can_download: link.can_download,
    branding: branding,
  }
  return reply(answer)
})
