import { defineComments } from '#core/talk/comments.ts'

export const { useComments: useCampaignComments } = defineComments({
  table: 'heraldo_comments',
  key: 'heraldo-comments',
  about: 'campaign_id',
  read: (row) => ({
    id: row.id,
    text: row.body,
    authorId: row.author_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
  }),
  write: (body, parent_id) => ({ body, parent_id }),
  resolve: (is_resolved, userId) => ({
    is_resolved,
    resolved_by: is_resolved ? userId : null,
    resolved_at: is_resolved ? new Date().toISOString() : null,
  }),
  messages: {},
  failures: {
    add: 'The comment could not be added',
    reply: 'The reply could not be added',
    resolve: 'The comment could not be changed',
    remove: 'The comment could not be deleted',
  },
})
