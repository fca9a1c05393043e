import { defineComments } from '#core/talk/comments.ts'

const define = (databaseId: string) =>
  defineComments({
    table: 'gridmere_cell_comments',
    key: 'gridmere-cell-comments',
    about: 'cell_key',
    isDerived: true,
    read: ({ id, content, created_by, parent_id, resolved_at, created_at }) => ({
      id,
      text: content,
      authorId: created_by,
      parentId: parent_id,
      isResolved: resolved_at !== null,
      createdAt: created_at,
    }),
    write(content, parent_id, _quote, _range, cellKey) {
      const [row_id = '', property_id = ''] = cellKey.split(':')
      return { database_id: databaseId, row_id, property_id, parent_id, content }
    },
    resolve: (isResolved, userId) => ({
      resolved_at: isResolved ? new Date().toISOString() : null,
      resolved_by: isResolved ? userId : null,
    }),
    messages: {},
    failures: {
      add: 'Failed to add comment',
      reply: 'Failed to add reply',
      resolve: 'Failed to resolve comment',
      remove: 'Failed to delete comment',
    },
  })

const known = new Map<string, ReturnType<typeof define>>()

/** What people say about the cells of a tab. */
export function cellComments(databaseId: string): ReturnType<typeof define> {
  const comments = known.get(databaseId) ?? define(databaseId)
  known.set(databaseId, comments)
  return comments
}
