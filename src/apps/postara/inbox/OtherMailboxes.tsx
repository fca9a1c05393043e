/*
 * Looks for the words in the mailboxes the database function covers and lists up to three threads
 * from mailboxes other than the active one. The query first gets thread ids from the database,
 * then fetches those rows, and the component leaves out the active account before it cuts the
 * list. Choosing a hit switches the active account first and then opens the thread.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { listTime } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

const most = 50
const shown = 3

/** The best threads with these words in every mailbox that somebody may read. */
const everywhere = (words: string) =>
  tableQuery({
    key: ['postara', 'search-global', words, most],
    tables: ['postara_threads'],
    read: async (signal) => {
      const hits = await callDatabase('search_postara_threads_all', {
        p_query: words,
        p_limit: most,
      })
      // Without hits the second request is spared.
      if (hits.length === 0) return []
      const ids = hits.map(({ thread_id }) => thread_id)
      const threads = dataOf(
        await supabase.from('postara_threads').select().in('id', ids).abortSignal(signal),
      )
      // An `in` filter promises no order, so the rows are put back into the order of the hits. An
      // id whose row didn't come back becomes an empty array, which flatMap drops.
      return ids.flatMap((id) => threads?.find((thread) => thread.id === id) ?? [])
    },
  })

/** What else was found, for people who don't know any more to which address it came. */
export function OtherMailboxes({
  words,
  onOpen,
}: {
  words: string
  onOpen: (threadId: string) => void
}) {
  const { t, locale } = useMailLocale()
  const { accountId, accounts, setActiveAccountId } = useMailAccounts()
  // With a single account there is no other mailbox, so nothing is asked.
  const { data = [] } = useQuery({ ...everywhere(words), enabled: accounts.length > 1 })
  // Filtered before it is cut: if 48 of 50 hits lie in the active mailbox, the other 2 still show.
  const others = data.filter(({ account_id }) => account_id !== accountId).slice(0, shown)
  if (others.length === 0) return null
  return (
    <section aria-label={t('search.otherMailboxes')} className="border-b bg-muted px-1 py-1">
      <h2 className="px-2 text-muted-foreground text-xs">{t('search.otherMailboxes')}</h2>
      {others.map((thread) => (
        <Button
          key={thread.id}
          variant="ghost"
          size="sm"
          className="w-full justify-start gap-2"
          onClick={() => {
            setActiveAccountId(thread.account_id)
            onOpen(thread.id)
          }}
        >
          <span className="truncate">{thread.subject || t('list.noSubject')}</span>
          <span className="ms-auto shrink-0 text-muted-foreground text-xs">
            {accounts.find(({ id }) => id === thread.account_id)?.address},{' '}
            {listTime(thread.last_message_at, locale)}
          </span>
        </Button>
      ))}
    </section>
  )
}
