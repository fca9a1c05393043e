/*
 * Reads a mailbox's threads, their mails and their counts, and changes threads. The queries share
 * the first part of their keys, and the lists of one mailbox also share the next two, which is how
 * a change finds them all. Actions and notes take the same path through `patched`: the lists in
 * the cache change first, then the database is asked, and a failure brings the old lists back.
 */
import {
  type InfiniteData,
  infiniteQueryOptions,
  useInfiniteQuery,
  useQuery,
} from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient, refreshTables, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { type MailMessage, type MailThread, messageColumns, readMessage } from './mail.ts'

/** What a list shows: a folder, narrowed by whatever else is given. */
export interface ThreadWish {
  folder: string
  category?: string
  /** A label's name. */
  label?: string
  filters?: readonly string[]
  words?: string
  /** Such as {from: "ann"}, as `parseMailSearchQuery` reads them. */
  operators?: Readonly<Record<string, string>>
}

/**
 * Both the limit that is asked for and the measure of a full page; the two have to agree.
 */
const pageSize = 100

/**
 * The start of each list's key, whatever its wish. `patched` relies on it to reach all lists of a
 * mailbox.
 */
const threadsKey = (accountId: string | null) => ['postara', 'threads', accountId]

const threadPages = (accountId: string | null, wish: ThreadWish) =>
  infiniteQueryOptions({
    queryKey: [...threadsKey(accountId), wish],
    meta: { tables: ['postara_threads'] },
    enabled: accountId !== null,
    initialPageParam: undefined as MailThread | undefined,
    // A short page is the last. A full one gives its last thread as the mark for the next, so
    // exactly 100 threads cost one more read, which comes back empty.
    getNextPageParam: (last: MailThread[]) => (last.length < pageSize ? undefined : last.at(-1)),
    // While a new wish loads, the list before it stays in view.
    placeholderData: (before) => before,
    queryFn: async ({ pageParam: before, signal }): Promise<MailThread[]> =>
      dataOf(
        await supabase
          .rpc('postara_list', {
            p_account_id: accountId!,
            p_wish: wish as unknown as Json,
            p_limit: pageSize,
            ...(before && { p_before: before.listed_at, p_before_id: before.id }),
          })
          .abortSignal(signal),
      ) ?? [],
  })

/** A mailbox's threads, a page after the other. */
export function useThreads(accountId: string | null, wish: ThreadWish) {
  const query = useInfiniteQuery(threadPages(accountId, wish))
  useLiveRows(['postara_threads'], 'account_id', accountId)
  const threads = useMemo(() => query.data?.pages.flat(), [query.data])
  // `threads` is a list from the start, while `query.data` stays undefined until something was
  // read: that tells "loading" from "empty". `readOn` is missing at the end and while a page is on
  // its way, so it can't be asked for twice.
  return {
    threads: threads ?? [],
    query: { data: threads, error: query.error, refetch: query.refetch },
    readOn: query.hasNextPage && !query.isFetchingNextPage ? query.fetchNextPage : undefined,
  }
}

/** One thread with its mails, the oldest first. */
export const threadQuery = (threadId: string | undefined) =>
  tableQuery({
    key: ['postara', 'messages', threadId],
    tables: ['postara_threads', 'postara_messages'],
    enabled: Boolean(threadId),
    read: async (signal): Promise<MailThread | null> => {
      const thread = dataOf(
        await supabase
          .from('postara_threads')
          .select()
          .eq('id', threadId!)
          .abortSignal(signal)
          .maybeSingle(),
      )
      if (!thread) return null
      // Newest first, so that the limit keeps the latest 200 mails of a long thread; `reverse`
      // below then puts the oldest first.
      const rows = dataOf(
        await supabase
          .from('postara_messages')
          .select(messageColumns)
          .eq('thread_id', threadId!)
          .order('sent_at', { ascending: false })
          .order('seq', { ascending: false })
          .limit(200)
          .abortSignal(signal),
      )
      // Spam, and what was thrown away, is no part of a thread that goes on: see app.postara_shows.
      const { is_trashed, is_junk } = thread
      // In a junk thread all mails are part. In a trashed one all but junk are. Otherwise neither
      // junk nor trash is, and such mails go to `asides`.
      const isPart = ({ box }: MailMessage) =>
        is_junk || (box !== 'junk' && (is_trashed || box !== 'trash'))
      const mails = (rows as never[]).map(readMessage).reverse()
      return {
        ...thread,
        messages: mails.filter(isPart),
        asides: mails.filter((mail) => !isPart(mail)),
      }
    },
  })

/** The page of a mail as it came, asked of its provider. Strangers wrote it: see `sanitizeEmailHtml`. */
export const pageQuery = (messageId: string) =>
  tableQuery({
    key: ['postara', 'page', messageId],
    tables: [],
    staleTime: Number.POSITIVE_INFINITY,
    // A page doesn't grow old and depends on no table, so the refresh below doesn't ask for it
    // again. That refresh is for queries on the mails, whose files have become more.
    read: async (signal) => {
      const page = await callFunction('postara-open', { messageId }, signal)
      if ('hasMoreFiles' in page && page.hasMoreFiles) void refreshTables(['postara_messages'])
      return page
    },
  })

export interface MailCounts {
  filters: Record<string, number>
  folders: Record<string, number>
}

const readNumbers = (value: unknown) =>
  Object.fromEntries(Object.entries(readObject(value)).map(([key, n]) => [key, readNumber(n, 0)]))

export function useMailCounts(accountId: string | null, folder = 'inbox'): MailCounts {
  const { data } = useQuery(
    tableQuery({
      key: ['postara', 'counts', accountId, folder],
      tables: ['postara_threads', 'postara_drafts', 'postara_scheduled_sends'],
      enabled: accountId !== null,
      read: async () => {
        const asked = { p_account_id: accountId!, p_folder: folder }
        const { filters, folders } = readObject(await callDatabase('postara_counts', asked))
        return { filters: readNumbers(filters), folders: readNumbers(folders) }
      },
    }),
  )
  // Empty records until the counts are there, so callers can look up a name without a check.
  return data ?? { filters: {}, folders: {} }
}

export type ThreadAction =
  | 'mark_read'
  | 'mark_unread'
  | 'star'
  | 'unstar'
  | 'archive'
  | 'unarchive'
  | 'trash'
  | 'untrash'
  | 'junk'
  | 'not_junk'
  | 'snooze'
  | 'unsnooze'

/** What an action makes of a thread, shown before the server has said so. */
const patches: Record<ThreadAction, Partial<MailThread>> = {
  mark_read: { is_read: true },
  mark_unread: { is_read: false },
  star: { is_starred: true },
  unstar: { is_starred: false },
  archive: { is_archived: true },
  unarchive: { is_archived: false },
  trash: { is_trashed: true },
  untrash: { is_trashed: false },
  junk: { is_junk: true },
  not_junk: { is_junk: false },
  snooze: { is_snoozed: true, is_archived: true },
  unsnooze: { is_snoozed: false, is_archived: false },
}

/**
 * `last_seq` says up to which mail the person had seen the thread.
 */
type Seen = Pick<MailThread, 'id' | 'last_seq'>

/**
 * Does something to threads. Lists show it at once; a thread that no longer belongs into one leaves with the next look.
 * It is done to the mails that stood there, and not to one that came in this moment.
 */
export function actOnThreads(
  accountId: string,
  threads: readonly Seen[],
  action: ThreadAction,
  wakeAt?: Date,
): Promise<void> {
  if (threads.length === 0) return Promise.resolve()
  // The waking time goes two ways: as `snooze_until` into the lists, and as `p_wake_at` to the
  // database.
  const patch = { ...patches[action], ...(wakeAt && { snooze_until: wakeAt.toISOString() }) }
  return patched(accountId, threads, patch, () =>
    callDatabase('postara_act', {
      p_account_id: accountId,
      p_threads: Object.fromEntries(threads.map(({ id, last_seq }) => [id, last_seq])),
      p_action: action,
      ...(wakeAt && { p_wake_at: wakeAt.toISOString() }),
    }),
  )
}

/**
 * The same object patches the lists and goes to the database, so its names have to be columns of a
 * thread.
 */
type Notes = Partial<Pick<MailThread, 'is_pinned' | 'is_muted' | 'priority' | 'remind_days'>>

/** Notes what only this app knows of threads. Zero days take a reminder away. */
export const noteThreads = (
  accountId: string,
  threads: readonly Pick<Seen, 'id'>[],
  notes: Notes,
) =>
  patched(accountId, threads, notes, () =>
    callDatabase('postara_note', {
      p_account_id: accountId,
      p_threads: threads.map(({ id }) => id),
      p_notes: notes,
    }),
  )

/**
 * Shows a patch in the mailbox's lists, then runs the write. It only changes threads that a list
 * already holds and neither adds nor removes one, so an archived thread stays in the inbox until
 * that is read again.
 */
async function patched(
  accountId: string,
  threads: readonly Pick<Seen, 'id'>[],
  patch: Partial<MailThread>,
  run: () => Promise<undefined>,
): Promise<void> {
  const ids = new Set(threads.map(({ id }) => id))
  const queryKey = threadsKey(accountId)
  // A read already under way would bring the old rows and cover the patch, so it is stopped before
  // the lists are copied.
  await queryClient.cancelQueries({ queryKey })
  const before = queryClient.getQueriesData<InfiniteData<MailThread[]>>({ queryKey })
  const change = (thread: MailThread) => (ids.has(thread.id) ? { ...thread, ...patch } : thread)
  for (const [key, data] of before) {
    if (data)
      queryClient.setQueryData(key, { ...data, pages: data.pages.map((page) => page.map(change)) })
  }
  try {
    await write({ run, changes: ['postara_threads', 'postara_messages'] })
  } catch (error) {
    // Puts back each list as it was before the patch, then passes the error on for the caller to
    // show.
    for (const [key, data] of before) queryClient.setQueryData(key, data)
    throw error
  }
}
