/*
 * Sets up the notes on a matter as comments: which table holds them, how a row is turned into a
 * comment and back, and what is said when something fails.
 */
import { defineComments } from '#core/talk/comments.ts'

export const matterNotes = defineComments({
  table: 'juriva_notes',
  key: 'juriva-notes',
  about: 'matter_id',
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.user_id,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
  }),
  write: (content, parent_id) => ({ content, parent_id }),
  // Opening a note again clears both who resolved it and when, so neither outlives the state it
  // belongs to.
  resolve: (is_resolved, userId) => ({
    is_resolved,
    resolved_by: is_resolved ? userId : null,
    resolved_at: is_resolved ? new Date().toISOString() : null,
  }),
  messages: { removed: 'Note deleted' },
  failures: {
    add: 'The note wasn’t saved',
    reply: 'The answer wasn’t saved',
    resolve: 'The note wasn’t changed',
    remove: 'The note wasn’t deleted',
  },
})
