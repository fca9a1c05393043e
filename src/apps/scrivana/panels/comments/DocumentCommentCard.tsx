import { Check, Reply, RotateCcw, SendHorizontal, Trash2 } from 'lucide-react'
import type { Comment } from '#core/talk/comments.ts'
import { MentionArea } from '#core/talk/MentionArea.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeMoment } from '#core/ui/dayText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { CommentText } from './CommentText.tsx'
import type { DocumentComment } from './useDocumentComments.ts'

interface DocumentCommentCardProps {
  comment: DocumentComment
  /** The comment whose reply box is open. */
  replyingTo: string | undefined
  replyText: string
  /** Of the reader, whose own words can be deleted. */
  userId: string | undefined
  onSetReplyingTo: (id: string | undefined) => void
  onReplyTextChange: (text: string) => void
  onReply: (id: string) => Promise<unknown>
  onResolve: (id: string, resolved: boolean) => Promise<unknown>
  onDelete: (id: string) => Promise<unknown>
  onGoToComment: (comment: DocumentComment) => void
}

/** One thread: the passage, what was said about it, and the answers. */
export function DocumentCommentCard({
  comment,
  replyingTo,
  replyText,
  userId,
  onSetReplyingTo,
  onReplyTextChange,
  onReply,
  onResolve,
  onDelete,
  onGoToComment,
}: DocumentCommentCardProps) {
  const { id, isResolved, quote, replies } = comment
  const nameOf = usePeople([comment, ...replies].map(({ authorId }) => authorId))
  const [busy, run] = useBusy()
  const isOpen = replyingTo === id
  const send = () => run(() => onReply(id))
  return (
    <article
      aria-label={`Comment of ${nameOf(comment.authorId).name}`}
      className="rounded-lg border bg-card p-2.5"
    >
      <div className={cn('flex flex-col gap-1.5', isResolved && 'opacity-60')}>
        {quote && (
          <button
            type="button"
            title="Go to this passage"
            onClick={() => onGoToComment(comment)}
            className="truncate rounded-sm border-warning border-l-2 bg-warning-tint px-2 py-0.5 text-left text-muted-foreground text-xs hover:text-foreground"
          >
            “{quote}”
          </button>
        )}
        <Said comment={comment} nameOf={nameOf} />
      </div>
      <div className="-mb-1 mt-1 -ml-1.5 flex">
        <IconButton
          icon={Reply}
          size="icon-sm"
          label="Reply"
          aria-expanded={isOpen}
          onClick={() => onSetReplyingTo(isOpen ? undefined : id)}
        />
        <IconButton
          icon={isResolved ? RotateCcw : Check}
          size="icon-sm"
          label={isResolved ? 'Reopen' : 'Resolve'}
          onClick={() => onResolve(id, !isResolved)}
        />
        {comment.authorId === userId && (
          <IconButton
            icon={Trash2}
            size="icon-sm"
            label="Delete"
            className="ml-auto"
            onClick={() => onDelete(id)}
          />
        )}
      </div>
      {replies.length > 0 && (
        <div className="mt-2 flex flex-col gap-2.5 border-l pl-2.5">
          {replies.map((reply) => (
            <div key={reply.id} className="group/reply flex items-start">
              <Said comment={reply} nameOf={nameOf} />
              {reply.authorId === userId && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label="Delete reply"
                  className="-mt-1 ml-auto not-group-hover/reply:out-of-sight"
                  onClick={() => onDelete(reply.id)}
                />
              )}
            </div>
          ))}
        </div>
      )}
      {isOpen && (
        <div className="mt-2 flex items-end gap-1">
          <div className="min-w-0 flex-1">
            <MentionArea
              autoFocus
              placeholder="Reply..."
              value={replyText}
              onChange={onReplyTextChange}
              onSubmit={send}
              onCancel={() => onSetReplyingTo(undefined)}
            />
          </div>
          <IconButton
            icon={SendHorizontal}
            label="Send reply"
            busy={busy}
            disabled={!replyText.trim()}
            onClick={send}
          />
        </div>
      )}
    </article>
  )
}

interface SaidProps {
  comment: Comment
  nameOf: ReturnType<typeof usePeople>
}

function Said({ comment: { authorId, createdAt, text }, nameOf }: SaidProps) {
  const { name, avatarUrl } = nameOf(authorId)
  return (
    <div className="min-w-0 flex-1">
      <p className="mb-0.5 flex items-center gap-1.5 text-xs">
        <Avatar name={name} src={avatarUrl} className="size-5" />
        <span className="truncate font-medium">{name}</span>
        <time
          dateTime={createdAt}
          title={writeMoment(createdAt)}
          className="shrink-0 text-muted-foreground"
        >
          {timeAgo(createdAt, new Date())}
        </time>
      </p>
      <CommentText text={text} />
    </div>
  )
}
