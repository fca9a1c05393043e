import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { letter } from '../_shared/mail/letter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'

export const body = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('link'), id: z.uuid() }),
  z.object({ kind: z.literal('approval'), id: z.uuid() }),
  z.object({ kind: z.literal('mention'), id: z.uuid(), userId: z.uuid() }),
])
type Asked = z.infer<typeof body>

interface Message {
  to: string
  heading: string
  paragraphs: string[]
  button: string
  path: string
}

/**
 * Mails someone what a colleague asks of them: to read a shared document, to approve one, or to look at a
 * comment. The caller's own rights decide whether there is such a thing. `sent` is false without a mail
 * server.
 */
export default async function mail(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const { to, heading, paragraphs, button, path } = await write(person, asked)
  if (!z.email().safeParse(to).success) {
    throw new Refusal(422, 'no_address', 'There is no e-mail address to write to.')
  }
  await countLetter(host, { to, senderId: person.user.id })
  const link = `${requiredEnv(host, 'PAGE_URL')}${path}`
  const sent = await host.sendMail(
    letter({
      from: 'Scrivana',
      to,
      subject: heading,
      heading,
      paragraphs,
      button: { label: button, link },
    }),
  )
  return reply({ sent })
}

const gone = () =>
  new Refusal(404, 'not_found', 'This is no longer there, or is not yours to send.')

async function write({ db, user }: Caller, asked: Asked): Promise<Message> {
  const own = await db.from('profiles').select('display_name').eq('user_id', user.id).maybeSingle()
  const sender = own.data?.display_name || user.email || 'A colleague'
  const addressOf = async (userId: string) => {
    const { data } = await db.from('profiles').select('email').eq('user_id', userId).maybeSingle()
    return data?.email ?? ''
  }

  if (asked.kind === 'link') {
    const data = dataOf(
      await db
        .from('scrivana_share_links')
        .select('token, email, is_active, expires_at, scrivana_documents (title)')
        .eq('id', asked.id)
        .maybeSingle(),
    )
    const isOver = data?.expires_at && Date.parse(data.expires_at) <= Date.now()
    if (!data?.is_active || isOver) throw gone()
    const title = data.scrivana_documents.title || 'a document'
    return {
      to: data.email ?? '',
      heading: `${sender} shares “${title}” with you`,
      paragraphs: ['You can read it in your browser. No account is needed.'],
      button: 'Read the document',
      path: `/document/${data.token}`,
    }
  }
  if (asked.kind === 'approval') {
    const data = dataOf(
      await db
        .from('scrivana_approvals')
        .select('message, approver_id, document_id, scrivana_documents (title)')
        .match({ id: asked.id, requested_by: user.id, status: 'pending' })
        .maybeSingle(),
    )
    if (!data) throw gone()
    return {
      to: await addressOf(data.approver_id),
      heading: `${sender} asks for your approval`,
      paragraphs: [
        `“${data.scrivana_documents.title || 'Untitled Document'}” is ready for you to read.`,
        ...(data.message ? [data.message] : []),
      ],
      button: 'Read and decide',
      path: `/scrivana/${data.document_id}`,
    }
  }
  const data = dataOf(
    await db
      .from('scrivana_comments')
      .select('content, document_id, scrivana_documents (title, workspace_id)')
      .match({ id: asked.id, author_id: user.id })
      .maybeSingle(),
  )
  const member =
    data &&
    (await db
      .from('workspace_members')
      .select('user_id')
      .match({ workspace_id: data.scrivana_documents.workspace_id, user_id: asked.userId })
      .neq('role', 'guest')
      .maybeSingle())
  if (!data || !member?.data) throw gone()
  return {
    to: await addressOf(asked.userId),
    heading: `${sender} mentions you`,
    paragraphs: [
      `In a comment on “${data.scrivana_documents.title || 'Untitled Document'}”:`,
      data.content,
    ],
    button: 'Open the document',
    path: `/scrivana/${data.document_id}`,
  }
}
