import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { MentionArea } from '#core/talk/MentionArea.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useBusy } from '#core/ui/useBusy.ts'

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
  const hasPassage = useEditorState({
    editor: editor ?? null,
    selector: ({ editor: current }) => current?.state.selection.empty === false,
  })
  const [busy, run] = useBusy()
  const submit = () => run(onAddComment)
  return (
    <div className="flex flex-col gap-1.5">
      <p className="text-muted-foreground text-xs">
        {hasPassage ? 'Comment on selected text' : 'Add a general comment'}
      </p>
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
