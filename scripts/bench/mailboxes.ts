/*
 * Fills one connected mailbox from an SQL script run as the database owner, then puts list, count
 * and search calls to the backend through ann's client. The calls are kept as functions under a
 * label, so one loop can time them in turn and make a figure of each median. The data has to be in
 * place and analyzed before the first call is timed.
 */
import { readFile } from 'node:fs/promises'
import { openTestBackend } from '../../tests/ground/backend.ts'
import { connectMailbox } from '../../tests/ground/mailHeads.ts'
import type { Figure } from '../bench.ts'
import { medianTime } from '../median.ts'

/** With 200,000 mails in one mailbox: how long each list and search waits. */
export default async function benchMailboxes(): Promise<Figure[]> {
  const backend = await openTestBackend()
  const ann = await backend.user('ann')
  const { accountId: p_account_id } = await connectMailbox(backend, ann)
  const mails = await readFile(new URL('parts/mail.sql', import.meta.url), 'utf8')
  await backend.context.engine.asOwner((db) => db.exec(mails))
  // Fresh statistics let the planner see how large the tables have become. Without them it could
  // choose plans for nearly empty tables, and the times would say little.
  await backend.context.engine.asOwner((db) => db.exec('analyze'))

  const wishes: Record<string, object> = {
    inbox: { folder: 'inbox' },
    archive: { folder: 'archive' },
    'an empty folder': { folder: 'junk' },
    'unread with files': { folder: 'inbox', filters: ['unread', 'attachments'] },
    'a word of each twentieth mail': { folder: 'all', words: 'invoice' },
    'one mail': { folder: 'all', words: '"number 123456"' },
    'from somebody': { folder: 'all', operators: { from: 'person2999@' } },
    'to nobody': { folder: 'all', operators: { to: 'nobody' } },
    'a subject that none has': { folder: 'all', operators: { subject: 'zebra' } },
    'with pictures': { folder: 'all', operators: { has: 'image' } },
  }
  // These are functions and not started calls, because medianTime has to be able to ask anew for
  // each of its runs.
  const asked: Record<string, () => PromiseLike<{ error: unknown }>> = {
    ...Object.fromEntries(
      Object.entries(wishes).map(([what, p_wish]) => [
        what,
        () => ann.client.rpc('postara_list', { p_account_id, p_wish: p_wish as never }),
      ]),
    ),
    'all counts': () => ann.client.rpc('postara_counts', { p_account_id }),
    'a word that stands in each mail': () =>
      ann.client.rpc('search_postara_threads', { p_account_id, p_query: 'person' }),
  }
  const figures: Figure[] = []
  for (const [what, ask] of Object.entries(asked)) {
    // The client hands back an error instead of throwing it. Without the throw, a call that failed
    // quickly would pass for a fast answer.
    const time = await medianTime(async () => {
      const { error } = await ask()
      if (error) throw error
    })
    figures.push({ what, measured: `${Math.round(time)} ms`, promised: 'under 300 ms' })
  }
  await backend.close()
  return figures
}
