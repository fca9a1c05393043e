import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { MentionArea } from '#core/talk/MentionArea.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { selectedPassage } from './passage.ts'

interface DocumentCommentComposerProps {
  editor: Editor | undefined
  newComment: string
  onNewCommentChange: (text: string) => void
  onAddComment: () => Promise<unknown>
  showResolved: boolean
  onToggleShowResolved: () => void
  resolvedCount: number
}

/** Room for a new comment, about the selected text if there is any. */
export function DocumentCommentComposer({
  editor,
  newComment,
  onNewCommentChange,
  onAddComment,
  showResolved,
  onToggleShowResolved,
  resolvedCount,
}: DocumentCommentComposerProps) {
  const passage = useEditorState({
    editor: editor ?? null,
    selector: ({ editor: current }) => (current ? selectedPassage(current)?.text : undefined),
  })
  const [busy, run] = useBusy()
  const submit = () => run(onAddComment)
  return (
    <div className="flex flex-col gap-1.5">
      <p className="text-muted-foreground text-xs">
        {passage === undefined || passage === null
          ? 'Add a general comment'
          : 'Comment on selected text'}
      </p>
      {passage && (
        <blockquote className="line-clamp-2 border-warning border-l-2 pl-2 text-muted-foreground text-xs">
          {passage}
        </blockquote>
      )}
      <MentionArea
        placeholder="Write a comment..."
        value={newComment}
        onChange={onNewCommentChange}
        onSubmit={submit}
      />
      <div className="flex items-center justify-between">
        <Button
          size="sm"
          variant={showResolved ? 'secondary' : 'ghost'}
          aria-pressed={showResolved}
          className="font-normal"
          onClick={onToggleShowResolved}
        >
          {showResolved ? 'Hide resolved' : 'Show resolved'} ({resolvedCount})
        </Button>
        <Button size="sm" busy={busy} disabled={!newComment.trim()} onClick={submit}>
          Comment
        </Button>
      </div>
    </div>
  )
}
