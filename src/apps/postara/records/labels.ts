/*
 * Keeps the labels of a mailbox and which of them stand on a thread. The labels are one record
 * set, sorted by name; the label ids of a single thread have a query of their own. `labelThreads`
 * uses that query's key again, to tell `write` what the list should look like, and starts a sync
 * once the write is through.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** The user's own tags on threads. A name such as "Work/Clients" stands below "Work". */
export type MailLabel = Row<'postara_labels'>

export const labels = defineRecords({
  table: 'postara_labels',
  key: 'postara-labels',
  scope: 'account_id',
  order: [['name', 'asc']],
  alsoChanges: ['postara_threads', 'postara_thread_labels'],
})

const labelIdsQuery = (accountId: string | null, threadId: string | undefined) =>
  tableQuery({
    key: ['postara', 'thread-labels', accountId, threadId],
    tables: ['postara_thread_labels'],
    enabled: Boolean(accountId && threadId),
    // `threadId!` leans on `enabled` above, which asks for both ids. No data counts as no labels.
    read: async () =>
      (
        dataOf(
          await supabase
            .from('postara_thread_labels')
            .select('label_id')
            .eq('thread_id', threadId!),
        ) ?? []
      ).map(({ label_id }) => label_id),
  })

export const useThreadLabels = (accountId: string | null, threadId: string | undefined) =>
  useQuery(labelIdsQuery(accountId, threadId)).data ?? []

/** Puts a label on threads or takes it off. The provider is told after that, where it knows labels. */
export async function labelThreads(
  accountId: string,
  labelId: string,
  threadIds: readonly string[],
  op: 'apply' | 'remove',
): Promise<void> {
  // Doubles go first, so that ['a', 'a'] counts as one thread and still gets the `expect` below.
  const ids = [...new Set(threadIds)]
  if (!labelId) throw new Error('Pick a label')
  if (ids.length === 0) throw new Error('Pick at least one thread')
  const without = (held: unknown) =>
    (held as string[] | undefined)?.filter((id) => id !== labelId) ?? []
  await write({
    run: () =>
      callDatabase('postara_label', {
        p_account_id: accountId,
        p_label_id: labelId,
        p_threads: ids,
        p_op: op,
      }),
    changes: ['postara_thread_labels', 'postara_threads'],
    ...(ids.length === 1 && {
      expect: {
        key: labelIdsQuery(accountId, ids[0]).queryKey,
        // Taking the id out before adding it keeps it there once: applying b to [a, b] gives [a,
        // b], and not [a, b, b].
        update: (held) => (op === 'apply' ? [...without(held), labelId] : without(held)),
      },
    }),
  })
  // Reached only when the write went through. Nobody waits for the sync, and its failure doesn't
  // undo the label.
  void callFunction('postara-sync', { accountId }).catch(() => {})
}

/** Forgets what was read of a mailbox that somebody let go of. */
export const forgetMail = () => queryClient.removeQueries({ queryKey: ['postara'] })
