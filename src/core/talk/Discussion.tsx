import { MessageSquare, X } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { CommentComposer } from './CommentComposer.tsx'
import { CommentItem, type CommentLook } from './CommentItem.tsx'
import type { Comment, CommentList } from './comments.ts'
import { usePeople } from './usePeople.ts'

interface DiscussionProps {
  /** What `useComments` of the app's `defineComments` gives. */
  list: CommentList
  /** Below "No comments yet": what there is to talk about. */
  hint: string
  /** Says what a new comment is about. */
  placeholder?: string
  /** A passage that the next comment is about, with the way to let go of it. */
  passage?: { text: string; onClear: () => void }
  /** Whose comments the reader can delete; all of them unless this is given. */
  mayDelete?: (comment: Comment) => boolean
  /** Where readers may answer with an emoji. */
  onReact?: (id: string, emoji: string) => unknown
  /** False where resolved threads stay in view with the others. */
  hidesResolved?: boolean
  /** False where what is around it has the heading and the count. */
  isTitled?: boolean
  look?: CommentLook
  /** False for those who may only read. */
  canWrite?: boolean
  className?: string
}

/** What people say about a record: threads to answer and to resolve, and room for a new one. */
export function Discussion({
  list,
  hint,
  placeholder,
  passage,
  mayDelete,
  onReact,
  hidesResolved = true,
  isTitled = true,
  look,
  canWrite = true,
  className,
}: DiscussionProps) {
  const { comments, threads, topLevel, unresolvedCount, query } = list
  const { addComment, resolveComment, deleteComment, editComment } = list
  const nameOf = usePeople(comments.map(({ authorId }) => authorId))
  const [showsResolved, setShowsResolved] = useState(!hidesResolved)
  const [answered, setAnswered] = useState<string>()
  const shown = topLevel.filter(({ isResolved }) => showsResolved || !isResolved)

  return (
    <section aria-label="Comments" className={cn('flex min-h-0 flex-col gap-3', className)}>
      <header className="flex min-h-7 items-center gap-2 empty:hidden">
        {isTitled && <h3 className="font-medium">Comments</h3>}
        {isTitled && unresolvedCount > 0 && <Badge>{unresolvedCount}</Badge>}
        {hidesResolved && (
          <Button
            variant="ghost"
            size="sm"
            className="ml-auto"
            onClick={() => setShowsResolved(!showsResolved)}
          >
            {showsResolved ? 'Hide resolved' : 'Show resolved'}
          </Button>
        )}
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto">
        <QueryView query={query} failure="The comments could not be loaded.">
          {() =>
            shown.length === 0 ? (
              <EmptyHint icon={MessageSquare} title="No comments yet" hint={hint} />
            ) : (
              shown.map((comment) => (
                <Card key={comment.id} className="flex flex-col gap-3 p-3">
                  <CommentItem
                    comment={comment}
                    replies={threads.get(comment.id)?.filter(({ id }) => id !== comment.id)}
                    nameOf={nameOf}
                    onReply={canWrite ? () => setAnswered(comment.id) : undefined}
                    onResolve={
                      canWrite ? (isResolved) => resolveComment(comment.id, isResolved) : undefined
                    }
                    onDelete={deleteComment}
                    mayDelete={canWrite ? mayDelete : () => false}
                    onEdit={editComment}
                    onReact={onReact}
                    look={look}
                  />
                  {answered === comment.id && (
                    <CommentComposer
                      placeholder="Reply…"
                      hasMentions={look?.hasMentions}
                      autoFocus
                      onCancel={() => setAnswered(undefined)}
                      onSubmit={async (text) => {
                        await addComment(text, comment.id)
                        setAnswered(undefined)
                      }}
                    />
                  )}
                </Card>
              ))
            )
          }
        </QueryView>
      </div>
      {passage && (
        <div className="flex items-start gap-1">
          <blockquote className="line-clamp-2 flex-1 border-warning border-l-2 pl-2 text-muted-foreground">
            “{passage.text}”
          </blockquote>
          <IconButton icon={X} size="icon-sm" label="Clear selection" onClick={passage.onClear} />
        </div>
      )}
      {canWrite && (
        <CommentComposer
          // Words about one record never stand below another.
          key={`${list.draftKey} ${passage?.text}`}
          autoFocus={passage !== undefined}
          placeholder={placeholder}
          hasMentions={look?.hasMentions}
          draftKey={list.draftKey}
          onSubmit={async (text) => {
            await addComment(text, undefined, passage?.text)
            passage?.onClear()
          }}
        />
      )}
    </section>
  )
}
