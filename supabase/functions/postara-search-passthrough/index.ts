/*
 * Searches a mailbox at its provider and translates the hits into mails stored here. The provider
 * gives uids for each folder, postara_places turns folder and uid into message ids, and a last
 * query made as the caller fetches what is shown.
 */
import type { SearchObject } from 'imapflow'
import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { inBox } from '../_shared/mail/box/openBox.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  account_id: z.guid(),
  query: z.string().trim().min(1).max(500),
  limit: z.int().min(1).max(100).default(25),
})

/** Has the provider look through all texts. Its hits are mails that are here, so they open here, to who may read them. */
export default async function passThrough(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { account_id, query, limit } = await readBody(request, body)
  await requireBox(person, account_id)
  const { ids, provider } = await inBox(host, account_id, async ({ client, db, account }) => {
    const found: string[] = []
    const folders = dataOf(
      await db.from('postara_folders').select('id, path, role').eq('account_id', account_id),
    )
    // With Google, a folder with the role "archive" is searched alone. Without one, and with other
    // providers, the folders are searched in turn until enough is found.
    const hasAll = account.provider === 'google' && folders.some(({ role }) => role === 'archive')
    const asked: SearchObject = account.provider === 'google' ? { gmraw: query } : { text: query }
    for (const folder of folders.filter(({ role }) => !hasAll || role === 'archive')) {
      if (found.length >= limit) break
      await client.mailboxOpen(folder.path, { readOnly: true })
      // Uids grow as mail is added to a folder, so the end of the list is the newest: of 60 hits
      // with a limit of 25, the last 25 stay. A search that fails gives false, which counts as no
      // hits.
      const uids = ((await client.search(asked, { uid: true })) || []).slice(-limit)
      if (uids.length === 0) continue
      const places = dataOf(
        await db
          .from('postara_places')
          .select('message_id')
          .eq('folder_id', folder.id)
          .in('uid', uids),
      )
      found.push(...places.map(({ message_id }) => message_id))
    }
    return { ids: [...new Set(found)], provider: account.provider }
  })
  // Read with person.db and not the mailbox's db, so the caller's own rights decide which hits are
  // seen. The limit is needed again: 24 found plus 25 from the next folder make 49.
  const mails = dataOf(
    await person.db
      .from('postara_messages')
      .select('id, thread_id, subject, from_email, from_name, snippet')
      .in('id', ids)
      .order('sent_at', { ascending: false })
      .limit(limit),
  )
  const hits = mails.map((mail) => ({
    provider_message_id: mail.id,
    provider_thread_id: mail.thread_id,
    subject: mail.subject,
    from: mail.from_name ? `${mail.from_name} <${mail.from_email}>` : mail.from_email,
    snippet: mail.snippet,
  }))
  return reply({ hits, provider })
}
