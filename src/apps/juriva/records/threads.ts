/*
 * Reads and writes conversations, their messages and what a reader has marked on them. Each
 * operation has two paths: sample ids change the sample rows in memory, other ids go to the
 * database through `write`. A screen takes threads from `threads` or `matterThreads`, looks up
 * marks with the function from `useThreadMarks`, and gives both to `isUnread`. Opening a sample
 * thread adds the thread, then its mark, then the first message through `writeMessage`.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { isSample, sampled, useSampleList } from './sampled.ts'
import { sampleMarks, sampleMessages, sampleThreads } from './samples/threads.ts'

export type Thread = Row<'juriva_threads'>
export type Message = Row<'juriva_messages'>
/** What somebody made of a thread for themselves. The id and time are those of the samples. */
export type ThreadMark = Row<'juriva_thread_marks'> & { id: string; created_at: string }

/**
 * The written type keeps `'desc'` a literal; without it the array would widen to plain strings.
 */
const order: ['last_at', 'desc'][] = [['last_at', 'desc']]

export const threads = sampled(
  defineRecords({ table: 'juriva_threads', key: 'juriva-threads', scope: 'workspace_id', order }),
  sampleThreads,
)
/**
 * The same table and the same samples as `threads`, but scoped by matter. It needs a key of its
 * own so that the two lists are not taken for one.
 */
export const matterThreads = sampled(
  defineRecords({
    table: 'juriva_threads',
    key: 'juriva-matter-threads',
    scope: 'matter_id',
    order,
  }),
  sampleThreads,
)
export const messages = sampled(
  defineRecords({
    table: 'juriva_messages',
    key: 'juriva-messages',
    scope: 'thread_id',
    order: [['created_at', 'asc']],
  }),
  sampleMessages,
)

type Marks = Pick<ThreadMark, 'is_starred' | 'is_archived' | 'read_at'>
/**
 * Stands in for a thread without a row. With `read_at` null, `isUnread` is true unless the reader
 * wrote last. The object is shared, so it must not be changed in place.
 */
const noMarks: Marks = { is_starred: false, is_archived: false, read_at: null }

/** What the reader has starred, put away and read. */
export function useThreadMarks(scopeId: string | undefined, userId: string | undefined) {
  const samples = useSampleList(sampleMarks)
  // Undefined for the samples, which switches off both the live rows and the query below. The
  // hooks themselves still run in the same order each time.
  const own = isSample(scopeId) ? undefined : scopeId
  useLiveRows(['juriva_thread_marks'], 'user_id', own && userId)
  const { data } = useQuery(
    tableQuery({
      key: ['juriva-thread-marks', own ?? null],
      tables: ['juriva_thread_marks'],
      enabled: Boolean(own),
      // Rows come in ranges, so they need a fixed order; without one, a row could be missed or
      // come twice between two ranges.
      read: (signal) =>
        readAll((from, to) =>
          supabase
            .from('juriva_thread_marks')
            .select()
            .eq('workspace_id', own ?? '')
            .order('thread_id')
            .range(from, to)
            .abortSignal(signal),
        ),
    }),
  )
  const rows = isSample(scopeId) ? samples : data
  // The lookup stays the same function until the rows change, so it can be a dependency elsewhere.
  // While nothing has loaded, the map is empty and each id gives `noMarks`.
  return useMemo(() => {
    const known = new Map(rows?.map((row) => [row.thread_id, row]))
    return (id: string): Marks => known.get(id) ?? noMarks
  }, [rows])
}

export async function markThread({ id, workspace_id }: Thread, marks: Partial<Marks>) {
  if (isSample(id)) {
    sampleMarks().change({ changed: new Map([[id, marks]]) })
    return
  }
  await write({
    run: async () => {
      // Only the marks handed over are sent, so starring a thread leaves its `read_at` as it was.
      // A second mark by the same user for the same thread updates the first row.
      const row = { thread_id: id, workspace_id, ...marks }
      const stored = supabase.from('juriva_thread_marks').upsert(row, {
        onConflict: 'user_id,thread_id',
      })
      dataOf(await stored.select('thread_id').single())
    },
    changes: ['juriva_thread_marks'],
    failure: false,
  })
}

/** Nobody has read what others wrote since. */
export const isUnread = (thread: Thread, { read_at }: Marks, userId: string | undefined) =>
  thread.last_by !== userId &&
  thread.last_by !== 'sample-you' &&
  (read_at === null || Date.parse(thread.last_at) > Date.parse(read_at))

const changes = ['juriva_threads', 'juriva_messages', 'juriva_client_links'] as const

export async function writeMessage(thread: Thread, body: string): Promise<void> {
  if (isSample(thread.id)) {
    await messages.add({
      thread_id: thread.id,
      workspace_id: thread.workspace_id,
      sender_id: 'sample-you',
      sender_name: 'You',
      body,
      files: [],
    })
    // In the samples the thread's last message is set here by hand. `sample-you` as `last_by`
    // keeps `isUnread` false for one's own message.
    const last = { last_message: body, last_at: new Date().toISOString(), last_by: 'sample-you' }
    await threads.update({ id: thread.id, ...last })
    return
  }
  await write({
    run: () => callDatabase('juriva_write', { p_thread_id: thread.id, p_body: body }),
    changes,
  })
}

export type ThreadDraft = Pick<Thread, 'workspace_id' | 'subject' | 'channel' | 'participants'> &
  Partial<Pick<Thread, 'matter_id' | 'recipient_name' | 'recipient_email'>>

/** Begins a conversation, and gives its id. */
export async function openThread(thread: ThreadDraft, body: string): Promise<string> {
  if (isSample(thread.workspace_id)) {
    const opened = await threads.add(thread)
    const { id, workspace_id, created_at } = opened
    // The mark takes the thread's id as its own, so that `markThread` can find it later.
    const mark = { ...noMarks, id, thread_id: id, workspace_id, created_at, user_id: '' }
    sampleMarks().change({ added: [mark] })
    await writeMessage(opened, body)
    return id
  }
  return write({
    run: () => callDatabase('juriva_open_thread', { p_thread: thread, p_body: body }),
    changes,
  })
}
