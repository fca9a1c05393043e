/*
 * Reads the comments of one deck and offers the writes that add, settle and delete them. The query
 * and the live subscription are both bound to the deck's id, and each write hands `write` the same
 * table name that the query is filed under. Settling and deleting also check that a row was really
 * touched.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'

export type DeckComment = Row<'deckora_comments'>

const changes = ['deckora_comments'] as const

const commentsOf = (deckId: string) =>
  tableQuery({
    key: ['deckora-comments', deckId],
    tables: [...changes],
    // Pages are cut by range, so the order has to be total: `id` decides between comments of the
    // same moment, or one could appear on two pages and another on none.
    read: (signal) =>
      readAll<DeckComment>((from, to) =>
        supabase
          .from('deckora_comments')
          .select()
          .eq('presentation_id', deckId)
          .order('created_at')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** One that changed nothing was refused, or is gone. */
function changed(rows: unknown[] | null) {
  // Null and an empty list both count as nothing changed.
  if (!rows?.length) {
    throw new BackendError('refused', 'This comment isn’t yours to change, or it is gone.')
  }
}

/** What is said about a deck's slides, kept in step with what others write. */
export function useDeckComments(deckId: string) {
  useLiveRows([...changes], 'presentation_id', deckId)
  const query = useQuery(commentsOf(deckId))
  const settle = (id: string, resolved: boolean) =>
    write({
      // Row rules can filter an update down to no rows without any error. `select('id')` returns
      // the rows touched, which is what `changed` needs to tell success from refusal.
      run: async () =>
        changed(
          dataOf(
            await supabase.from('deckora_comments').update({ resolved }).eq('id', id).select('id'),
          ),
        ),
      changes,
      failure: 'The comment wasn’t resolved',
    })
  return {
    query,
    comments: query.data ?? [],
    addComment: (
      comment: Pick<DeckComment, 'slide_id' | 'content'> &
        Partial<Pick<DeckComment, 'element_id' | 'position_x' | 'position_y'>>,
    ) =>
      write({
        run: async () =>
          dataOf(
            await supabase.from('deckora_comments').insert({ presentation_id: deckId, ...comment }),
          ),
        changes,
        failure: 'The comment wasn’t added',
      }),
    settle,
    deleteComment: (id: string) =>
      write({
        run: async () =>
          changed(
            dataOf(await supabase.from('deckora_comments').delete().eq('id', id).select('id')),
          ),
        changes,
        failure: 'The comment wasn’t deleted',
      }),
  }
}
