/*
 * Shows the comments on one section, with counts above the shared discussion. Both read the same
 * list, so they change together. Editors write, and a comment can be deleted by its author or by
 * an admin.
 */
import { X } from 'lucide-react'
import { Discussion } from '#core/talk/Discussion.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useOfferly } from '../parts/useOfferly.ts'
import { sectionComments } from '../records/comments.ts'

interface SectionCommentThreadProps {
  sectionId: string
  /**
   * Without it there is no button to close, as in the reading view, where the comments stay open.
   */
  onClose?: () => void
}

/** What colleagues say about a section. Visitors never see it. */
export function SectionCommentThread({ sectionId, onClose }: SectionCommentThreadProps) {
  const list = sectionComments.useComments(sectionId)
  const { userId, isAdmin, canEdit } = useOfferly()
  // Counts threads rather than replies: of five threads with two unresolved, three are resolved.
  // This holds as long as `unresolvedCount` counts top-level comments only.
  const resolved = list.topLevel.length - list.unresolvedCount
  return (
    <div className="mx-auto w-full max-w-3xl animate-appear px-6 pb-6">
      <header className="flex min-h-9 items-center gap-2 border-t pt-3 pb-2">
        <h2 className="font-medium">Comments</h2>
        {list.unresolvedCount > 0 && <Badge tone="warning">{`${list.unresolvedCount} open`}</Badge>}
        {resolved > 0 && <Badge>{`${resolved} resolved`}</Badge>}
        {onClose && (
          <IconButton
            icon={X}
            size="icon-sm"
            label="Close comments"
            className="ml-auto"
            onClick={onClose}
          />
        )}
      </header>
      <Discussion
        list={list}
        isTitled={false}
        hidesResolved={false}
        hint={canEdit ? 'Start the discussion! Visitors never see it.' : 'Editors talk here.'}
        canWrite={canEdit}
        look={{ hasMentions: true }}
        mayDelete={({ authorId }) => isAdmin || authorId === userId}
      />
    </div>
  )
}
