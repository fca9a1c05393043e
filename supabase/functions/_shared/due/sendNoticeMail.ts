/*
 * Looks up a notice and its reader, and mails the one to the other with a link into the app. Both
 * are read when the work runs, so the payload needs no more than their ids.
 */
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'

/** Sends a company's notice to a person, at the address that the account has by now. */
export async function sendNoticeMail(payload: unknown, host: FunctionHost): Promise<void> {
  const { noticeId, userId } = readObject(payload)
  const db = asService(host)
  const notice = dataOf(
    await db
      .from('sharewick_notifications')
      .select('title, message, action_url, sharewick_companies(name)')
      .eq('id', readText(noticeId, ''))
      .maybeSingle<{
        title: string
        message: string
        action_url: string | null
        sharewick_companies: { name: string }
      }>(),
  )
  const { data, error } = await db.auth.admin.getUserById(readText(userId, ''))
  // A deleted account isn't a failure: it leaves no user, and the next line ends the work. Other
  // errors are thrown, so they aren't taken for a missing person.
  if (error && error.code !== 'user_not_found') throw error
  if (!notice || !data.user?.email) return
  // Without an action_url the button leads to the app's start page.
  const { title, message, action_url, sharewick_companies: company } = notice
  await host.sendMail(
    letter({
      to: data.user.email,
      subject: `${company.name}: ${title}`,
      heading: title,
      paragraphs: [message],
      button: {
        label: `Open ${company.name}`,
        link: `${requiredEnv(host, 'PAGE_URL')}/sharewick${action_url ?? ''}`,
      },
    }),
  )
}
