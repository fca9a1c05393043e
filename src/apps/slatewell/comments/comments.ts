/*
 * Loads a board's comments with their replies, joins them with the names of their authors, and
 * offers the writes that add, answer, resolve and delete them. Comments and replies are fetched
 * side by side under one query key, the replies already grouped by the comment they answer. The
 * hook then builds the nested list from that result and from what usePeople knows. Its writes
 * don't touch the list themselves: they hand `changes` to write, the same two tables that the
 * query and the live rows are given.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { usePeople } from '#core/talk/usePeople.ts'

export type BoardCommentReply = Row<'slatewell_comment_replies'> & { author_name: string }
export type BoardComment = Row<'slatewell_comments'> & {
  author_name: string
  replies: BoardCommentReply[]
}

const changes = ['slatewell_comments', 'slatewell_comment_replies'] as const

/**
 * The board's id is part of the key, so each board keeps its own cached result.
 */
const commentsOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-comments', boardId],
    tables: [...changes],
    read: async (signal) => {
      // Both tables go through the same chain, and the casts only quiet the type checker. Ordering
      // by id after created_at settles ties: without it, rows of the same moment could swap
      // between two ranges and be read twice or not at all.
      const page = <T extends (typeof changes)[number]>(table: T) =>
        readAll<Row<T>>(
          (from, to) =>
            supabase
              .from(table as 'slatewell_comments')
              .select()
              .eq('board_id', boardId)
              .order('created_at')
              .order('id')
              .range(from, to)
              .abortSignal(signal) as never,
        )
      const [comments, replies] = await Promise.all([page(changes[0]), page(changes[1])])
      // Replies keep their order of time within a group. A comment without replies has no entry
      // here, so readers need a fallback to an empty list.
      return { comments, replies: Map.groupBy(replies, ({ comment_id }) => comment_id) }
    },
  })

/** One that changed nothing was refused, or is gone. */
function changed(rows: unknown[] | null) {
  // An update or delete that matches no row is no error to the database, so the empty list is the
  // only sign of it.
  if (!rows?.length)
    throw new BackendError('refused', 'This comment isn’t yours to change, or it is gone.')
}

/** What is said about a board's places, kept in step with what others write. */
export function useBoardComments(boardId: string) {
  useLiveRows([...changes], 'board_id', boardId)
  const query = useQuery(commentsOf(boardId))
  const { comments = [], replies } = query.data ?? {}
  // Writers of comments and of replies are looked up together, in one call that also runs, with an
  // empty list, before the data is there.
  const all = [...comments, ...(replies ? [...replies.values()].flat() : [])]
  const personOf = usePeople(all.map(({ author_id }) => author_id))
  return {
    query,
    comments: useMemo(() => {
      const nameOf = (id: string | null) => personOf(id).name || 'User'
      // This reads query.data and not `comments` from above, whose default is a new array on every
      // render and would defeat the memo.
      return (query.data?.comments ?? []).map(
        (comment): BoardComment => ({
          ...comment,
          author_name: nameOf(comment.author_id),
          replies: (query.data?.replies.get(comment.id) ?? []).map((reply) => ({
            ...reply,
            author_name: nameOf(reply.author_id),
          })),
        }),
      )
    }, [query.data, personOf]),
    addComment: (x: number, y: number, text: string) =>
      write({
        run: async () =>
          dataOf(
            await supabase.from('slatewell_comments').insert({ board_id: boardId, x, y, text }),
          ),
        changes,
        failure: 'The comment wasn’t added',
      }),
    addReply: (commentId: string, text: string) =>
      write({
        // Only the comment is named here. The replies are read by board_id, so the database has to
        // fill that in for the reply to show up.
        run: async () =>
          dataOf(
            await supabase
              .from('slatewell_comment_replies')
              .insert({ comment_id: commentId, text } as never),
          ),
        changes,
        failure: 'The reply wasn’t added',
      }),
    resolveComment: (id: string) =>
      write({
        // Selecting the id makes the update return the rows it touched, which `changed` needs to
        // see.
        run: async () =>
          changed(
            dataOf(
              await supabase
                .from('slatewell_comments')
                .update({ resolved: true })
                .eq('id', id)
                .select('id'),
            ),
          ),
        changes,
        failure: 'The comment wasn’t resolved',
      }),
    deleteComment: (id: string) =>
      write({
        run: async () =>
          changed(
            dataOf(await supabase.from('slatewell_comments').delete().eq('id', id).select('id')),
          ),
        changes,
        failure: 'The comment wasn’t deleted',
      }),
  }
}

export type BoardComments = ReturnType<typeof useBoardComments>
