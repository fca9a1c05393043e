/*
 * Renders one comment with its actions and, indented below, its replies. A reply is drawn by the
 * same component but gets no replies, `onReply` or `onResolve` of its own, so threads are one
 * level deep. Actions go to the caller through callbacks, and the new state is expected back in
 * `comment`. The only state kept here is whether the text is being edited, in which case a
 * `CommentComposer` takes the place of the paragraph.
 */
import { Check, MessageSquareReply, Pencil, RotateCcw, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { CommentComposer } from './CommentComposer.tsx'
import type { Comment } from './comments.ts'
import { Reactions } from './Reactions.tsx'
import type { Person } from './usePeople.ts'

/** For comments that hold more than plain words. */
export interface CommentLook {
  /**
   * Turns the text into what is shown. Null or undefined from it falls back to the plain text.
   * Editing always works on the raw text.
   */
  renderText?: (text: string) => ReactNode
  /** "@" and the first letters of a name bring up a colleague. */
  hasMentions?: boolean
}

interface CommentItemProps {
  comment: Comment
  /**
   * Without the comment itself: whoever passes a whole thread has to filter its first comment out,
   * or it would appear twice.
   */
  replies?: readonly Comment[]
  /**
   * Must cope with null, as `authorId` is passed on unchecked, and is called even where
   * `authorName` is going to win.
   */
  nameOf: (userId: string | null) => Person
  /** Both are given for a thread's first comment only. */
  onReply?: () => void
  /**
   * Receives the state wanted, not the present one: the button on a resolved comment passes false
   * to reopen it.
   */
  onResolve?: (isResolved: boolean) => unknown
  /**
   * Called at once on the click, without a question from here, for replies as well as for the
   * first comment.
   */
  onDelete: (id: string) => unknown
  /**
   * Governs editing too: the pencil needs both `onEdit` and a yes from this. Left out, it says yes
   * to all comments, so a read-only view has to pass one that returns false.
   */
  mayDelete?: (comment: Comment) => boolean
  /** Offered for the comments that the reader may delete. */
  onEdit?: (id: string, text: string) => Promise<void>
  /** Gives an emoji, or takes it back. */
  onReact?: (id: string, emoji: string) => unknown
  /**
   * Handed on to the replies, so that a whole thread is rendered and edited alike.
   */
  look?: CommentLook
}

/** A comment with its replies below it. */
export function CommentItem({
  comment,
  replies = [],
  nameOf,
  onReply,
  onResolve,
  onDelete,
  mayDelete = () => true,
  onEdit,
  onReact,
  look = {},
}: CommentItemProps) {
  const { id, text, authorId, isResolved, createdAt, isEdited, page, quote } = comment
  // Belongs to this one comment; a reply has its own, so several of a thread can be open for
  // editing at once.
  const [isEditing, setEditing] = useState(false)
  const person = nameOf(authorId)
  // A name stored on the comment wins over the one looked up. The picture then stays away as well,
  // because it would belong to the person found by `authorId`.
  const name = comment.authorName ?? person.name
  // The relative time is measured at the moment of rendering. Nothing here sets a timer, so it
  // moves on with the next render.
  const { absolute, relative } = formatEventTime(createdAt, new Date())
  return (
    <article aria-label={`Comment of ${name}`} className="flex flex-col gap-3">
      <div className={cn('group/comment flex gap-2.5', isResolved && 'opacity-60')}>
        <Avatar name={name} src={comment.authorName ? null : person.avatarUrl} className="size-6" />
        <div className="min-w-0 flex-1">
          <header className="flex min-h-6 items-center gap-2">
            <span className="truncate font-medium">{name}</span>
            <time dateTime={createdAt} title={absolute} className="text-muted-foreground text-xs">
              {relative}
            </time>
            {isEdited && <span className="text-muted-foreground text-xs">(edited)</span>}
            {page && <span className="text-muted-foreground text-xs">p.{page}</span>}
            <span className="ml-auto flex not-group-hover/comment:out-of-sight transition-opacity">
              {onResolve && (
                <IconButton
                  icon={isResolved ? RotateCcw : Check}
                  size="icon-sm"
                  label={isResolved ? 'Reopen' : 'Resolve'}
                  onClick={() => onResolve(!isResolved)}
                />
              )}
              {onReply && (
                <IconButton
                  icon={MessageSquareReply}
                  size="icon-sm"
                  label="Reply"
                  onClick={onReply}
                />
              )}
              {onEdit && mayDelete(comment) && (
                <IconButton
                  icon={Pencil}
                  size="icon-sm"
                  label="Edit"
                  onClick={() => setEditing(true)}
                />
              )}
              {mayDelete(comment) && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label="Delete"
                  onClick={() => onDelete(id)}
                />
              )}
            </span>
          </header>
          {quote && (
            <blockquote className="mb-1 line-clamp-2 border-warning border-l-2 pl-2 text-muted-foreground">
              {quote}
            </blockquote>
          )}
          {isEditing ? (
            <CommentComposer
              autoFocus
              defaultText={text}
              placeholder="Edit the comment"
              hasMentions={look.hasMentions}
              onCancel={() => setEditing(false)}
              onSubmit={async (next) => {
                // Unchanged text closes the editor without a call to `onEdit`. The composer hands
                // over trimmed text, so a stored “Hi ” counts as changed even if nobody typed.
                if (next !== text) await onEdit?.(id, next)
                // Comes after the wait on purpose: if `onEdit` rejects, this line is not reached
                // and the editor stays open with what was written.
                setEditing(false)
              }}
            />
          ) : (
            <p className="whitespace-pre-wrap break-words">{look.renderText?.(text) ?? text}</p>
          )}
          {onReact && (
            <Reactions given={comment.reactions} onReact={(emoji) => onReact(id, emoji)} />
          )}
          {isResolved && (
            <p className="mt-1 flex items-center gap-1 text-success text-xs">
              <Check aria-hidden className="size-3" /> Resolved
            </p>
          )}
        </div>
      </div>
      {replies.length > 0 && (
        <div className="ml-3 flex flex-col gap-3 border-l pl-5">
          {replies.map((reply) => (
            <CommentItem
              key={reply.id}
              comment={reply}
              nameOf={nameOf}
              onDelete={onDelete}
              mayDelete={mayDelete}
              onEdit={onEdit}
              onReact={onReact}
              look={look}
            />
          ))}
        </div>
      )}
    </article>
  )
}
