import { defineComments } from '#core/talk/comments.ts'

const agreementComments = defineComments({
  table: 'inkseal_comments',
  key: 'inkseal-comments',
  about: 'document_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.author_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
    page: row.page_number,
  }),
  write: (content, parent_id) => ({ content, parent_id }),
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
    resolve: 'Failed to update',
    remove: 'Failed to delete',
  },
})

/** What members say about an agreement. Signers never see it. */
export const useAgreementComments = agreementComments.useComments
