import { useAuth } from '#core/session/AuthProvider.tsx'
import { Discussion } from '#core/talk/Discussion.tsx'
import { cellComments } from './cellComments.ts'

interface CellDiscussionProps {
  databaseId: string
  rowId: string
  propertyId: string
  className?: string
}

/** Whoever opens the comments wants to write one. */
export const focusComment = (): HTMLElement | boolean =>
  document.querySelector<HTMLElement>('[data-cell-comments] textarea') ?? true

/** The comments of one cell. */
export function CellDiscussion({ databaseId, rowId, propertyId, className }: CellDiscussionProps) {
  const userId = useAuth().user?.id
  const list = cellComments(databaseId).useComments(`${rowId}:${propertyId}`)
  return (
    <div data-cell-comments>
      <Discussion
        list={list}
        hint="Ask or note something about this cell."
        mayDelete={({ authorId }) => authorId === userId}
        className={className}
      />
    </div>
  )
}
