import { defineComments } from '#core/talk/comments.ts'
import { readObject, readText } from '#lib/read.ts'

const pageComments = defineComments({
  table: 'page_comments',
  key: 'page-comments',
  about: 'page_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.created_by,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
    quote: readText(readObject(row.anchor).text, '') || undefined,
  }),
  write: (content, parent_id, quote) => ({
    content,
    parent_id,
    anchor: quote ? { text: quote, start: 0, end: quote.length } : null,
  }),
  messages: {
    added: 'Comment added',
    replied: 'Reply added',
    resolved: 'Thread resolved',
    reopened: 'Thread reopened',
    removed: 'Comment deleted',
  },
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add reply',
    resolve: 'Failed to update comment',
    remove: 'Failed to delete comment',
  },
})

/** What members say about a page. */
export const usePageComments = pageComments.useComments
