import { readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { workplacesOf } from '../rights/workplacesOf.ts'

/** Mails a person everything about agreements that is due for them by now, as one letter. */
export async function mailNotices(payload: unknown, host: FunctionHost): Promise<void> {
  const userId = readText(readObject(payload).user_id, '')
  const db = asService(host)
  const now = new Date().toISOString()
  const [notices, account] = await Promise.all([
    db
      .from('inkseal_notifications')
      .select('id, title, description, document_name, document_id')
      .eq('user_id', userId)
      .in('workspace_id', await workplacesOf(db, userId))
      .lte('mail_at', now)
      .is('mailed_at', null)
      // What was read or put away needs no letter any more.
      .match({ read: false, archived: false })
      .order('created_at')
      .limit(100),
    db.auth.admin.getUserById(userId),
  ])
  if (notices.error) throw notices.error
  const [first, ...others] = notices.data
  const email = account.data.user?.email
  if (!first || !email) return

  const subject =
    others.length > 0
      ? `${plural(others.length + 1, 'notice')} about your agreements`
      : [first.title, first.document_name].filter(Boolean).join(': ')
  await host.sendMail(
    letter({
      to: email,
      subject: subject.replace(/\s+/g, ' '),
      heading: subject,
      paragraphs: notices.data.map(({ title, description, document_name }) =>
        [[others.length > 0 && document_name, title].filter(Boolean).join(': '), description]
          .filter(Boolean)
          .join('\n'),
      ),
      button: {
        label: others.length > 0 ? 'Open your notices' : 'Open the agreement',
        link: `${requiredEnv(host, 'PAGE_URL')}/inkseal/${others.length > 0 || !first.document_id ? 'notifications' : `documents/${first.document_id}`}`,
      },
      note: 'Under “Notifications” you choose what you are written about, and when.',
    }),
  )
  dataOf(
    await db
      .from('inkseal_notifications')
      .update({ mailed_at: now })
      .in(
        'id',
        notices.data.map(({ id }) => id),
      ),
  )
}
