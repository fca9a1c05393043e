/*
 * Shows the discussion about one form and decides who may delete what. The hook for the list is
 * made once, when the module loads, bound to this app's table and to the form's id. The component
 * then joins that list with the reader's rights and hands both to Discussion.
 */
import { defineComments, readComment } from '#core/talk/comments.ts'
import { Discussion } from '#core/talk/Discussion.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { FormTabProps } from '../form/allTabs.ts'
import { useInquira } from '../parts/useInquira.ts'
import { useFormRights } from '../records/formRights.ts'

const { useComments } = defineComments({
  table: 'inquira_comments',
  key: 'inquira-comments',
  about: 'form_id',
  read: readComment,
  write: (body, parent_id) => ({ body, parent_id }),
})

/** What the form's author and their members say about it. Visitors never see this. */
export default function CommentsTab({ form }: FormTabProps) {
  const { userId } = useInquira()
  // The form's owner may delete every comment here, other readers just those they wrote
  // themselves.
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
