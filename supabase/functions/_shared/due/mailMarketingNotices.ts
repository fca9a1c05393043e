import { readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { workplacesOf } from '../rights/workplacesOf.ts'

/** Mails a person what is due for them by now of their newsletters and automations, as one letter. */
export async function mailMarketingNotices(payload: unknown, host: FunctionHost): Promise<void> {
  const userId = readText(readObject(payload).user_id, '')
  const db = asService(host)
  const mailed_at = new Date().toISOString()
  const notices = dataOf(
    await db
      .from('heraldo_notifications')
      .select('id, title, detail')
      .match({ user_id: userId, is_read: false })
      .in('workspace_id', await workplacesOf(db, userId))
      .lte('mail_at', mailed_at)
      .is('mailed_at', null)
      .order('created_at')
      .limit(100),
  )
  const { data } = await db.auth.admin.getUserById(userId)
  const [first, ...others] = notices
  if (!first || !data.user?.email) return

  const heading =
    others.length > 0 ? `${plural(notices.length, 'notice')} about your newsletters` : first.title
  const page = host.env('PAGE_URL')
  await host.sendMail(
    letter({
      to: data.user.email,
      subject: heading.replace(/\s+/g, ' '),
      heading,
      paragraphs: others.length
        ? notices.map(({ title, detail }) => [title, detail].filter(Boolean).join('\n'))
        : [first.detail ?? ''].filter(Boolean),
      ...(page && { button: { label: 'Open Heraldo', link: `${page}/heraldo` } }),
      note: 'In the settings of Heraldo you choose what you are written about, and when.',
    }),
  )
  const ids = notices.map(({ id }) => id)
  dataOf(await db.from('heraldo_notifications').update({ mailed_at }).in('id', ids))
}
