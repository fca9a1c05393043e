import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from './letter.ts'

interface NoticeLetter {
  /** Whose notice it is: the first part of the app's address. */
  app: string
  /** Who decides about these letters. */
  note: string
}

/** Mails the notice that due work names, unless it was read by now, or its record isn't for its reader's eyes. */
export async function mailNotice(
  host: FunctionHost,
  payload: unknown,
  { app, note }: NoticeLetter,
): Promise<void> {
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
      button: { label: 'Open', link: `${requiredEnv(host, 'PAGE_URL')}/${app}/${place ?? ''}` },
      note,
    }),
  )
}
