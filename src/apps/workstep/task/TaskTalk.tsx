/*
 * Connects a task's comments to the shared Discussion view. defineComments gets the table and the
 * translations between its rows and the fields Discussion works with, and gives back the hook that
 * lists the comments of one task. Reactions go their own way, through a database function.
 */
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { defineComments } from '#core/talk/comments.ts'
import { Discussion } from '#core/talk/Discussion.tsx'
import { readList, readObject } from '#lib/read.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'

const { useComments: useTaskComments } = defineComments({
  table: 'workstep_comments',
  key: 'workstep-comments',
  about: 'task_id',
  // Reactions are stored as an object from emoji to the people who chose it. Both levels pass
  // through the readers, and each person becomes a string.
  read: (row) => ({
    id: row.id,
    text: row.content,
    authorId: row.user_id,
    // A rule may be called like a colleague.
    authorName: row.rule_name === null ? undefined : `Rule “${row.rule_name}”`,
    parentId: row.parent_id,
    isResolved: row.is_resolved,
    createdAt: row.created_at,
    isEdited: row.is_edited,
    reactions: Object.fromEntries(
      Object.entries(readObject(row.reactions)).map(([emoji, people]) => [
        emoji,
        readList(people).map(String),
      ]),
    ),
  }),
  write: (content, parent_id) => ({ content, parent_id }),
  resolve: (is_resolved) => ({ is_resolved }),
  edit: (content) => ({ content }),
  messages: {},
  failures: {
    add: 'Failed to add comment',
    reply: 'Failed to add comment',
    resolve: 'The comment could not be changed',
    remove: 'Failed to delete comment',
  },
})

/**
 * Naming the table under changes ties this write to the comments, as the function call alone does
 * not say what it touches.
 */
const react = (commentId: string, emoji: string) =>
  write({
    run: () => callDatabase('workstep_react', { p_comment_id: commentId, p_emoji: emoji }),
    changes: ['workstep_comments'],
  })

/** What colleagues say about a task. A name after "@" tells whoever has it. */
export function TaskTalk({ taskId }: { taskId: string }) {
  // userId limits deleting to one's own comments; without canEdit there is no reacting.
  const { userId, canEdit } = useWorkstepApp()
  return (
    <Discussion
      list={useTaskComments(taskId)}
      hint="Ask, answer, or say how far it is."
      placeholder="Add a comment... Type @ to tell a colleague"
      isTitled={false}
      look={{ hasMentions: true }}
      mayDelete={({ authorId }) => authorId === userId}
      onReact={canEdit ? react : undefined}
    />
  )
}
