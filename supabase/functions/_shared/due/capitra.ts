import { readNotation, writeDayAs } from '#lib/notation.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { writeLetters } from '../fundraising/writeLetters.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { Refusal } from '../reply.ts'
import type { DueHandlers } from './handlers.ts'

/** A letter that a sequence or an automation has written. Why it can't go out, its author is told. */
async function writeByRule(payload: unknown, host: FunctionHost): Promise<void> {
  const asked = readObject(payload)
  const [investorId, authorId] = [readText(asked.investor_id, ''), readText(asked.author_id, '')]
  const db = asService(host)
  const investor = dataOf(
    await db
      .from('capitra_investors')
      .select('workspace_id')
      .eq('id', investorId)
      .is('deleted_at', null)
      .is('passed_on', null)
      .maybeSingle(),
  )
  if (!investor) return
  try {
    await writeLetters(host, {
      workspaceId: investor.workspace_id,
      authorId,
      investorIds: [investorId],
      subject: readText(asked.subject, ''),
      text: readText(asked.text, ''),
      isSeries: true,
      hasRoom: asked.with_room === true,
    })
  } catch (error) {
    if (!(error instanceof Refusal) || error.code === 'throttled') throw error
    dataOf(
      await db.rpc('capitra_tell_of_letter', {
        p_investor_id: investorId,
        p_author_id: authorId,
        p_reason: error.message,
      }),
    )
  }
}

/** What is due this morning, and what happened since the last letter; nothing on a day without either. */
async function mailMornings(payload: unknown, host: FunctionHost): Promise<void> {
  const { workspace_id, since } = readObject(payload)
  const p_workspace_id = readText(workspace_id, '')
  const db = asService(host)
  const digests = dataOf(
    await db.rpc('capitra_morning', { p_workspace_id, p_since: readText(since, '') }),
  )
  const workspace = dataOf(
    await db.from('workspaces').select('notation').eq('id', p_workspace_id).maybeSingle(),
  )
  const { date_format } = readNotation(workspace?.notation)
  for (const { user_id, digest } of digests) {
    const { due, meetings, news } = readObject(digest)
    const section = (title: string, list: unknown, write: (item: unknown) => string) => {
      const lines = readList(list).map(write)
      return lines.length > 0 ? [title, ...lines] : []
    }
    const paragraphs = [
      ...section('Write to them today:', due, (one) => {
        const { name, firm, day } = readObject(one)
        const who = [name, firm].filter(Boolean).join(', ')
        return `${who} (${writeDayAs(readText(day, ''), date_format)})`
      }),
      ...section('Meetings today:', meetings, (one) => {
        const { time, title } = readObject(one)
        return [time, title].filter(Boolean).join(' ')
      }),
      ...section('What happened:', news, String),
    ]
    const { data } = await db.auth.admin.getUserById(user_id)
    if (!data.user?.email || paragraphs.length === 0) continue
    const mail = letter({
      to: data.user.email,
      subject: 'Your round this morning',
      heading: 'Your round this morning',
      paragraphs,
      button: { label: 'Open Capitra', link: `${requiredEnv(host, 'PAGE_URL')}/capitra` },
      note: 'You choose under Settings › Notifications how often this comes.',
    })
    // One mailbox that refuses must not keep the others from their mail.
    await host.sendMail(mail).catch((error) => console.error('A morning letter failed:', error))
  }
}

/** For those who want to hear of it at once, unless they have read it by now. */
async function mailNotice(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_id = readText(readObject(payload).notice_id, '')
  const [notice] = dataOf(await db.rpc('notice_to_mail', { p_id }))
  if (!notice) return
  const { data } = await db.auth.admin.getUserById(notice.user_id)
  if (!data.user?.email) return
  const { title, message, place } = notice
  await host.sendMail(
    letter({
      to: data.user.email,
      subject: title.replace(/\s+/g, ' ').slice(0, 200),
      heading: title,
      paragraphs: message ? [message] : [],
      button: { label: 'Open', link: `${requiredEnv(host, 'PAGE_URL')}/capitra/${place ?? ''}` },
      note: 'You choose under Settings › Notifications what you are written about.',
    }),
  )
}

export const capitraHandlers: DueHandlers = {
  'capitra-letter': writeByRule,
  'capitra-morning': mailMornings,
  'capitra-notice': mailNotice,
}
