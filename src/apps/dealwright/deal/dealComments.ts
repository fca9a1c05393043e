/*
 * Turns the workspace's kept comment rows into the comment list of one deal, in the shape the
 * shared talk parts expect. Rows are filtered and renamed once, threads are built from that
 * result, and every action goes back through the same `change`, as an addition, a changed field or
 * a removal.
 */
import { useMemo } from 'react'
import { useKeptList } from '#core/live/useKeptList.ts'
import { type Comment, type CommentList, threadsOf } from '#core/talk/comments.ts'
import { useCrm } from '../records/crm.ts'
import { commentRows, storedMoment } from '../records/rows.ts'

/**
 * What colleagues say about a deal. A name after "@" tells whoever has it. Without a connection, comments wait on this
 * device, as all else does that is written about a deal.
 */
export function useDealComments(dealId: string): CommentList {
  const { workspaceId = '', userId } = useCrm()
  const { rows, query, change } = useKeptList(commentRows, workspaceId)
  // Memoized because the threads below depend on this array: a new one on each render would have
  // them rebuilt each time.
  const comments = useMemo(
    () =>
      rows
        .filter(({ deal_id }) => deal_id === dealId)
        .map(
          (row): Comment => ({
            id: row.id,
            text: row.content,
            authorId: row.user_id,
            parentId: row.parent_id,
            isResolved: row.is_resolved,
            createdAt: row.created_at,
            isEdited: row.is_edited,
          }),
        ),
    [rows, dealId],
  )
  // Sends only the field that differs, so resolving a comment leaves its text alone and the other
  // way round.
  const set = async (id: string, fields: { is_resolved: boolean } | { content: string }) => {
    change({ changed: new Map([[id, fields]]) })
  }
  // `query.data && comments` keeps data undefined until the rows are read, so “not loaded” stays
  // distinct from “no comments”.
  return {
    comments,
    ...useMemo(() => threadsOf(comments), [comments]),
    isLoading: query.isLoading,
    query: { ...query, data: query.data && comments },
    draftKey: `dealwright_comments/${userId}/${dealId}`,
    async addComment(content, parentId) {
      // The id is made here, so it can be returned at once, and one `now` gives a new comment
      // equal created and updated stamps.
      const [id, now] = [crypto.randomUUID(), storedMoment()]
      const stamps = {
        workspace_id: workspaceId,
        user_id: userId,
        created_at: now,
        updated_at: now,
      }
      const said = { deal_id: dealId, parent_id: parentId ?? null, content }
      change({ added: [{ id, ...stamps, ...said, is_edited: false, is_resolved: false }] })
      return id
    },
    resolveComment: (id, is_resolved) => set(id, { is_resolved }),
    editComment: (id, content) => set(id, { content }),
    async deleteComment(id) {
      change({ removed: [id] })
    },
  }
}
