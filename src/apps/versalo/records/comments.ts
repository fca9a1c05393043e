/*
 * Ties the comments on segments to the shared comment feature, counts them for a whole
 * translation, and sends review verdicts. Verdicts go through a database function that touches
 * both comments and segments, while they are read back as ordinary comments with the verdict put
 * before the text.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { defineComments } from '#core/talk/comments.ts'

const verdicts: Partial<Record<string, string>> = {
  review_approve: 'Approved',
  review_reject: 'Rejected',
  review_request_change: 'Changes requested',
}

/** What people say about a segment, verdicts among it. */
export const segmentComments = defineComments({
  table: 'versalo_segment_comments',
  key: 'versalo-comments',
  about: 'segment_id',
  // A `review_approve` row with the text "Fine" reads "Approved: Fine"; with the text "Approved"
  // it stays "Approved", so the word isn't said twice. Types without an entry in `verdicts` show
  // their text alone.
  read: (row) => {
    const verdict = verdicts[row.comment_type]
    return {
      id: row.id,
      text:
        verdict && verdict !== row.comment_text
          ? `${verdict}: ${row.comment_text}`
          : row.comment_text,
      authorId: row.author_id,
      parentId: row.parent_id,
      isResolved: row.resolved,
      createdAt: row.created_at,
      ...(row.about_text && { quote: row.about_text }),
    }
  },
  // The parameter names are the column names, so renaming one changes what is written.
  write: (comment_text, parent_id) => ({ comment_text, parent_id }),
  resolve: (resolved) => ({ resolved }),
  messages: {},
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add comment',
    resolve: 'Failed to resolve comment',
    remove: 'Failed to delete comment',
  },
})

/** How many comments each segment of a file has. */
export function useCommentCounts(translationId: string): ReadonlyMap<string, number> {
  useLiveRows(['versalo_segment_comments'], 'translation_id', translationId)
  const { data } = useQuery(
    tableQuery({
      key: ['versalo-comment-counts', translationId],
      tables: ['versalo_segment_comments'],
      read: async (signal) => {
        // The fixed order by id keeps the pages apart: without it a row could turn up in two
        // ranges or in none, and the counts would be off.
        const rows = await readAll<{ segment_id: string }>((from, to) =>
          supabase
            .from('versalo_segment_comments')
            .select('id, segment_id')
            .eq('translation_id', translationId)
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        )
        // Segments without comments have no entry, so a reader has to take a missing one as 0.
        const counts = new Map<string, number>()
        for (const { segment_id } of rows) counts.set(segment_id, (counts.get(segment_id) ?? 0) + 1)
        return counts
      },
    }),
  )
  return data ?? none
}
/**
 * One shared map, so that renders before the data is there get the same object and nothing that
 * depends on it runs again.
 */
const none: ReadonlyMap<string, number> = new Map()

export type Verdict = 'approved' | 'rejected' | 'changes_requested'

/** A verdict on the words that its author has read. */
export const reviewSegment = (id: string, text: string, verdict: Verdict | '', comment: string) =>
  write({
    // `p_text` is what the reviewer saw. The database refuses the verdict if the segment has other
    // words by now.
    run: () =>
      callDatabase('versalo_review', {
        p_segment_id: id,
        p_text: text,
        p_verdict: verdict,
        p_comment: comment,
      }),
    changes: ['versalo_segment_comments', 'versalo_segments'],
    failure: 'Failed to update review status',
  })
