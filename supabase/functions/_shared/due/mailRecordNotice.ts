import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'

/**
 * Mails a notice about a record, `{ notice_id }`, unless it was read by now, or the record isn't for its reader's eyes.
 * The note says where such letters are chosen.
 */
export async function mailRecordNotice(
  payload: unknown,
  host: FunctionHost,
  note: string,
): Promise<void> {
  const db = asService(host)
  const p_id = readText(readObject(payload).notice_id, '')
  const [notice] = dataOf(await db.rpc('notice_to_mail', { p_id }))
  if (!notice) return
  const { data, error } = await db.auth.admin.getUserById(notice.user_id)
  if (error && error.code !== 'user_not_found') throw error
  if (!data.user?.email) return
  const { title, message, app, place } = notice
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
