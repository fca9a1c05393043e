/*
 * Binds the shared comment feature to the sections' own table, with each comment hanging on a
 * `section_id`.
 */
import { defineComments } from '#core/talk/comments.ts'

export const sectionComments = defineComments({
  table: 'offerly_comments',
  key: 'offerly-comments',
  about: 'section_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.user_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
  }),
  // A reply differs from a first comment only in its `parent_id`, which `read` hands back as
  // `parentId`.
  write: (content, parent_id) => ({ content, parent_id }),
  messages: { resolved: 'Comment resolved', removed: 'Comment deleted' },
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add reply',
    resolve: 'Failed to update comment',
    remove: 'Failed to delete comment',
  },
})
