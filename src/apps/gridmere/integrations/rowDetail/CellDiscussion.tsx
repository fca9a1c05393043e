import { useAuth } from '#core/session/AuthProvider.tsx'
import { Discussion } from '#core/talk/Discussion.tsx'
import { cellComments } from './cellComments.ts'

interface CellDiscussionProps {
  databaseId: string
  rowId: string
  propertyId: string
  className?: string
}

/** The comments of one cell. */
export function CellDiscussion({ databaseId, rowId, propertyId, className }: CellDiscussionProps) {
  const userId = useAuth().user?.id
  const list = cellComments(databaseId).useComments(`${rowId}:${propertyId}`)
  return (
    <Discussion
      list={list}
      hint="Ask or note something about this cell."
      mayDelete={({ authorId }) => authorId === userId}
      className={className}
    />
  )
}
