import type { Editor } from '@tiptap/core'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { type Comment, defineComments } from '#core/talk/comments.ts'
import { splitMentions } from '#core/talk/mentions.ts'
import { type Colleague, useColleagues } from '#core/talk/useColleagues.ts'
import { selectedPassage } from './passage.ts'

const documentComments = defineComments({
  table: 'scrivana_comments',
  key: 'scrivana-comments',
  about: 'document_id',
  read: ({ position_from: from, position_to: to, ...row }) => ({
    id: row.id,
    text: row.content,
    authorId: row.author_id,
    parentId: row.parent_id,
    isResolved: row.resolved,
    createdAt: row.created_at,
    ...(row.highlighted_text && { quote: row.highlighted_text }),
    ...(from !== null && to !== null && { range: { from, to } }),
  }),
  write: (content, parent_id, highlighted_text, range) => ({
    content,
    parent_id,
    ...(range && { highlighted_text, position_from: range.from, position_to: range.to }),
  }),
  resolve: (resolved) => ({ resolved }),
  messages: {
    added: 'Comment added',
    resolved: 'Comment resolved',
    reopened: 'Comment reopened',
    removed: 'Comment deleted',
  },
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add reply',
    resolve: 'Failed to update comment',
    remove: 'Failed to delete comment',
  },
})

export interface DocumentComment extends Comment {
  /** Oldest first. */
  replies: Comment[]
}

/** Tells the colleagues whom a comment names. Without a mail server they find it in the document. */
function tellNamed(id: string, text: string, colleagues: readonly Colleague[], ownId?: string) {
  const named = new Set(splitMentions(text, colleagues).map(({ person }) => person?.userId))
  for (const userId of named) {
    if (!userId || userId === ownId) continue
    callFunction('scrivana-mail', { kind: 'mention', id, userId }).catch((error) =>
      console.error('A mention was not mailed:', error),
    )
  }
}

/** They go with the comment that they answer; what others said there stays. */
const removeOwnReplies = (id: string, userId: string) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('scrivana_comments')
          .delete()
          .match({ parent_id: id, author_id: userId })
          .select('id'),
      ),
    changes: ['scrivana_comments'],
    failure: 'Failed to delete comment',
  })

/** Whether it was saved. A failure was told; what was typed then stays. */
const isSaved = (saving: Promise<unknown>) =>
  saving.then(
    () => true,
    () => false,
  )

/** What colleagues say about a document: the newest thread first, in step with what others write. */
export function useDocumentComments(documentId: string | undefined) {
  const list = documentComments.useComments(documentId)
  const colleagues = useColleagues().filter(({ role }) => role !== 'guest')
  const { user } = useAuth()
  const tell = (text: string) => (id: string) => tellNamed(id, text, colleagues, user?.id)
  const { topLevel, threads } = list
  const comments = useMemo(
    () =>
      topLevel
        .map((comment): DocumentComment => {
          const replies = threads.get(comment.id)?.filter(({ id }) => id !== comment.id)
          return { ...comment, replies: replies ?? [] }
        })
        .reverse(),
    [topLevel, threads],
  )
  return {
    comments,
    loading: list.isLoading,
    query: list.query,
    fetchComments: list.query.refetch,
    /** About what is selected in the editor, or else the whole document. */
    async addComment(text: string, editor?: Editor): Promise<boolean> {
      const passage = editor && selectedPassage(editor)
      if (!documentId || !text.trim()) return false
      return isSaved(
        list.addComment(text.trim(), undefined, passage?.text, passage).then(tell(text)),
      )
    },
    async reply(commentId: string, text: string): Promise<boolean> {
      if (!documentId || !text.trim()) return false
      return isSaved(list.addComment(text.trim(), commentId).then(tell(text)))
    },
    resolve: (id: string, resolved: boolean) => isSaved(list.resolveComment(id, resolved)),
    deleteComment: (id: string) =>
      isSaved(removeOwnReplies(id, user?.id ?? '').then(() => list.deleteComment(id))),
  }
}
