import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import {
  type AnnouncedTable,
  type NewRow,
  type Row,
  type RowChange,
  supabase,
} from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'

/** A comment as a thread shows it, whatever its table calls the columns. */
export interface Comment {
  id: string
  text: string
  authorId: string | null
  /** Of a reply: the comment that it answers. Threads are one level deep. */
  parentId: string | null
  isResolved: boolean
  createdAt: string
  /** Who wrote it where that is nobody's account, such as a rule. */
  authorName?: string
  /** Who gave which emoji. */
  reactions?: Readonly<Record<string, readonly string[]>>
  /** Its author wrote it anew. */
  isEdited?: boolean
  page?: number | null
  /** The passage that it is about. */
  quote?: string
  /** Where that passage stood in a long text when the comment was written. */
  range?: TextRange
}

export interface TextRange {
  from: number
  to: number
}

type Told = 'added' | 'replied' | 'resolved' | 'reopened' | 'removed'
type Failed = 'add' | 'reply' | 'resolve' | 'remove'

interface CommentsOptions<T extends AnnouncedTable> {
  table: T
  /** First element of the query key; the record's id follows. */
  key: string
  /** The column that says which record is talked about. */
  about: keyof Row<T> & string
  /** The database works that column out of others, which `write` fills. */
  isDerived?: boolean
  read: (row: Row<T>) => Comment
  /** What a new comment fills, beside the record; the database writes the author. */
  write: (
    text: string,
    parentId: string | null,
    quote: string | undefined,
    range: TextRange | undefined,
    recordId: string,
  ) => Partial<NewRow<T>>
  /** Unless its columns are called as in `resolved`. */
  resolve?: (isResolved: boolean, userId: string) => RowChange<T>
  /** Where authors may change what they wrote. */
  edit?: (text: string) => RowChange<T>
  /** What succeeds without a message is silent. */
  messages?: Partial<Record<Told, string>>
  failures?: Record<Failed, string>
}

const resolved = (is_resolved: boolean, userId: string) => ({
  is_resolved,
  resolved_by: is_resolved ? userId : null,
  resolved_at: is_resolved ? new Date().toISOString() : null,
})

const usualFailures: Record<Failed, string> = {
  add: 'The comment could not be added',
  reply: 'The reply could not be added',
  resolve: 'The comment could not be changed',
  remove: 'The comment could not be deleted',
}

/** A comment whose table names its columns as most do. */
export const readComment = (row: {
  id: string
  body: string
  author_id: string | null
  parent_id: string | null
  is_resolved: boolean
  created_at: string
}): Comment => ({
  id: row.id,
  text: row.body,
  authorId: row.author_id,
  parentId: row.parent_id,
  isResolved: row.is_resolved,
  createdAt: row.created_at,
})

const none: Comment[] = []

/**
 * Comments with replies over an app's own table. `useComments(recordId)` gives what `Discussion`
 * shows, kept in step with what others write.
 */
export function defineComments<T extends AnnouncedTable>(options: CommentsOptions<T>) {
  const { table, key, about, read, messages = {}, failures = usualFailures } = options
  // The library can't type a table that is itself a type parameter; the options above do that here.
  const rows = () => (supabase as unknown as SupabaseClient).from(table)
  const changes = [table]

  const list = (recordId: string | null | undefined) =>
    tableQuery<Comment[]>({
      key: [key, recordId ?? null],
      tables: [table],
      enabled: Boolean(recordId),
      staleTime: 10_000,
      read: async (signal) => {
        const found = await readAll<Row<T>>((from, to) =>
          rows()
            .select()
            .eq(about as string, recordId)
            .order('created_at')
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        )
        return found.map(read)
      },
    })

  const add = (
    recordId: string,
    text: string,
    parentId: string | null = null,
    quote?: string,
    range?: TextRange,
  ) =>
    write({
      run: async () => {
        const values = options.write(text, parentId, quote, range, recordId)
        const row = options.isDerived ? values : { ...values, [about]: recordId }
        const added = dataOf(
          await rows()
            .insert(row as never)
            .select('id')
            .single(),
        ) as { id: string }
        return added.id
      },
      changes,
      success: parentId ? messages.replied : messages.added,
      failure: parentId ? failures.reply : failures.add,
    })

  const resolve = (id: string, isResolved: boolean) =>
    write({
      run: async () => {
        const { data } = await supabase.auth.getSession()
        if (!data.session) throw new BackendError('unauthorized', 'Not authenticated')
        const change = (options.resolve ?? resolved)(isResolved, data.session.user.id)
        kept(
          dataOf(
            await rows()
              .update(change as never)
              .eq('id', id)
              .select('id'),
          ),
        )
      },
      changes,
      success: isResolved ? messages.resolved : messages.reopened,
      failure: failures.resolve,
    })

  const edit = (id: string, text: string) =>
    write({
      run: async () => {
        const change = options.edit?.(text) as never
        kept(dataOf(await rows().update(change).eq('id', id).select('id')))
      },
      changes,
      failure: 'Failed to edit comment',
    })

  const remove = (id: string) =>
    write({
      run: async () => kept(dataOf(await rows().delete().eq('id', id).select('id'))),
      changes,
      success: messages.removed,
      failure: failures.remove,
    })

  return {
    useComments(recordId: string | null | undefined): CommentList {
      useLiveRows(changes, about, recordId)
      const userId = useAuth().user?.id
      const query = useQuery({ ...list(recordId), refetchOnWindowFocus: false })
      const comments = query.data ?? none
      const found = useMemo(() => threadsOf(comments), [comments])
      return {
        comments,
        ...found,
        isLoading: query.isLoading,
        query,
        draftKey: `${table}/${userId}/${recordId}`,
        /** Gives the new comment's id. */
        addComment: (text, parentId, quote, range) =>
          add(recordId ?? '', text, parentId, quote, range),
        resolveComment: resolve,
        deleteComment: remove,
        editComment: options.edit && edit,
      }
    },
  }
}

export interface CommentList extends ReturnType<typeof threadsOf> {
  comments: Comment[]
  isLoading: boolean
  query: QueryState<Comment[]>
  /** Under which the device keeps a new comment until it is sent. */
  draftKey?: string
  addComment: (
    text: string,
    parentId?: string,
    quote?: string,
    range?: TextRange,
  ) => Promise<string>
  resolveComment: (id: string, isResolved: boolean) => Promise<void>
  deleteComment: (id: string) => Promise<void>
  editComment?: (id: string, text: string) => Promise<void>
}

/** An answer without the row: it is gone, or not the caller's to change. */
function kept(changed: unknown[] | null) {
  if (!changed?.length) throw new BackendError('refused', 'This comment is no longer there.')
}

/** Each thread under the id of its first comment, in the order given. */
export function threadsOf(comments: readonly Comment[]) {
  const topLevel = comments.filter(({ parentId }) => !parentId)
  return {
    threads: Map.groupBy(comments, ({ id, parentId }) => parentId ?? id),
    topLevel,
    unresolvedCount: topLevel.filter(({ isResolved }) => !isResolved).length,
  }
}
