import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

/** Mails a notice about a contract, unless it was read by now, or the contract isn't for its reader's eyes. */
async function mailNotice(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_id = readText(readObject(payload).notice_id, '')
  const [notice] = dataOf(await db.rpc('notice_to_mail', { p_id }))
  if (!notice) return
  const { data, error } = await db.auth.admin.getUserById(notice.user_id)
  if (error && error.code !== 'user_not_found') throw error
  if (!data.user?.email) return
  const { title, message, place } = notice
  await host.sendMail(
    letter({
      to: data.user.email,
      subject: [title, message].filter(Boolean).join(': ').replace(/\s+/g, ' ').slice(0, 200),
      heading: title,
      paragraphs: message ? [message] : [],
      button: { label: 'Open', link: `${requiredEnv(host, 'PAGE_URL')}/pactora/${place ?? ''}` },
      note: 'An admin chooses under Settings › Notifications what people are written about.',
    }),
  )
}

export const pactoraHandlers: DueHandlers = {
  'pactora-notice-mail': mailNotice,
  'pactora-morning': async (payload, host) => {
    const { workspace_id, since } = readObject(payload)
    const p_workspace_id = readText(workspace_id, '')
    const p_since = readText(since, '')
    dataOf(
      await asService(host).rpc('pactora_morning', {
        p_workspace_id,
        ...(p_since && { p_since }),
      }),
    )
  },
}
