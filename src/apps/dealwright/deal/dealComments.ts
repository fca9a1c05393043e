import { defineComments } from '#core/talk/comments.ts'

/** What colleagues say about a deal. A name after "@" tells whoever has it. */
export const { useComments: useDealComments } = defineComments({
  table: 'dealwright_deal_comments',
  key: 'dealwright-deal-comments',
  about: 'deal_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.user_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
    isEdited: row.is_edited,
  }),
  write: (content, parent_id) => ({ content, parent_id }),
  resolve: (is_resolved) => ({ is_resolved }),
  edit: (content) => ({ content }),
  messages: {},
  failures: {
    add: 'Failed to post comment',
    reply: 'Failed to post comment',
    resolve: 'The comment could not be changed',
    remove: 'Failed to delete comment',
  },
})
