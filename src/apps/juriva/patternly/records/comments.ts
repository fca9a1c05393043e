import { defineComments } from '#core/talk/comments.ts'

export const templateComments = defineComments({
  table: 'patternly_comments',
  key: 'patternly-comments',
  about: 'template_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.user_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
    // The section that it is about; the panel puts its title there.
    ...(row.section_id && { quote: row.section_id }),
  }),
  // The section that a comment is about goes along as its passage.
  write: (content, parent_id, sectionId) => ({ content, parent_id, section_id: sectionId ?? null }),
  resolve: (is_resolved, userId) => ({
    is_resolved,
    resolved_by: is_resolved ? userId : null,
    resolved_at: is_resolved ? new Date().toISOString() : null,
  }),
  messages: {},
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add reply',
    resolve: 'Failed to update comment',
    remove: 'Failed to delete comment',
  },
})
