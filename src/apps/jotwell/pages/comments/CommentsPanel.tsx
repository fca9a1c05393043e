import { MessageSquare } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Discussion } from '#core/talk/Discussion.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { usePageComments } from './usePageComments.ts'

interface CommentsPanelProps {
  pageId: string
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The passage that was marked when the panel was asked for. */
  highlightedText?: string
  onHighlightConsumed: () => void
}

/** What colleagues say about a page, and about single passages of it. Nothing is read before it is asked for. */
export function CommentsPanel(props: CommentsPanelProps) {
  const [wasOpened, setOpened] = useState(props.open)
  if (props.open && !wasOpened) setOpened(true)
  return wasOpened && <Comments {...props} />
}

function Comments({
  pageId,
  open,
  onOpenChange,
  highlightedText,
  onHighlightConsumed,
}: CommentsPanelProps) {
  const { user } = useAuth()
  const list = usePageComments(pageId)
  return (
    <Sheet
      open={open}
      onOpenChange={onOpenChange}
      title={
        <span className="flex items-center gap-2">
          <MessageSquare aria-hidden className="size-4 text-muted-foreground" />
          Comments
          {list.unresolvedCount > 0 && <Badge>{list.unresolvedCount}</Badge>}
        </span>
      }
    >
      <DialogBody className="pb-5">
        <Discussion
          isTitled={false}
          hidesResolved={false}
          list={list}
          hint="Start a discussion by adding a comment below"
          placeholder={
            highlightedText ? 'Comment on the highlighted text…' : 'Add a comment to this page...'
          }
          passage={
            highlightedText ? { text: highlightedText, onClear: onHighlightConsumed } : undefined
          }
          mayDelete={({ authorId }) => authorId === user?.id}
          className="flex-1"
        />
      </DialogBody>
    </Sheet>
  )
}
