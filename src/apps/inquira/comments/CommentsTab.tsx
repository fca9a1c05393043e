import { defineComments } from '#core/talk/comments.ts'
import { Discussion } from '#core/talk/Discussion.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { FormTabProps } from '../form/allTabs.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useFormRights } from '../records/formRights.ts'

const { useComments } = defineComments({
  table: 'inquira_comments',
  key: 'inquira-comments',
  about: 'form_id',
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

/** What the form's author and their members say about it. Visitors never see this. */
export default function CommentsTab({ form }: FormTabProps) {
  const { userId } = useInquira()
  const { isOwn, mayComment } = useFormRights(form)
  const list = useComments(form.id)
  return (
    <div className="mx-auto max-w-2xl">
      {!mayComment && (
        <Notice className="mb-4">
          You read this form. Its author can let you comment as well.
        </Notice>
      )}
      <Discussion
        list={list}
        hint="Talk about the questions with those who see this form."
        mayDelete={({ authorId }) => isOwn || authorId === userId}
      />
    </div>
  )
}
