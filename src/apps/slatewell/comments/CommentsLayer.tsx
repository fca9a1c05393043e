/*
 * Lays comments over the board as pins, with their replies in popovers, and takes new ones where
 * someone clicks in comment mode. Places are kept in board coordinates and turned into screen
 * coordinates on every render, so pins follow when the view moves. Reading and writing go through
 * talk. New comments and replies share useSent, which sends once at a time and leaves the text in
 * place if that fails.
 */
import { Check, MessageCircle, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useValue } from '#core/stage/value.ts'
import { toBoard, toScreen } from '#core/stage/view.ts'
import { personColor } from '#core/talk/personColor.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import type { Point } from '#lib/shapes/box.ts'
import { useBoard } from '../board/boardContext.ts'
import { useSlatewell } from '../parts/useSlatewell.ts'
import type { BoardComment, BoardComments } from './comments.ts'

interface CommentsLayerProps {
  talk: BoardComments
  commentMode: boolean
  /** The one that a notice leads to. */
  openId?: string
}

/** The pins of comments over the board, and where a new one is written. */
export function CommentsLayer({ talk, commentMode, openId }: CommentsLayerProps) {
  const { view } = useBoard().stage
  const now = useValue(view)
  // In board coordinates, so the open composer stays at its place while the board is moved or
  // zoomed.
  const [at, setAt] = useState<Point>()
  // Resolved comments are hidden until this is set, except the one that openId names, so that a
  // notice never leads to nothing. The count on the button includes them either way.
  const [showsResolved, setShowsResolved] = useState(false)
  const { comments } = talk
  const resolved = comments.filter((comment) => comment.resolved).length
  return (
    <>
      {commentMode && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a place on a board can't be reached but by pointing
        // biome-ignore lint/a11y/useKeyWithClickEvents: as above
        <div
          data-no-thumbnail="true"
          className="absolute inset-0 z-10 cursor-crosshair"
          onPointerDown={(event) => event.stopPropagation()}
          onClick={({ clientX, clientY, currentTarget }) => {
            // The pointer is measured from the window, while the view counts from the corner of
            // this layer, so the corner is subtracted before converting.
            const { left, top } = currentTarget.getBoundingClientRect()
            setAt(toBoard(now, { x: clientX - left, y: clientY - top }))
          }}
        />
      )}
      {comments
        .filter((comment) => showsResolved || !comment.resolved || comment.id === openId)
        .map((comment) => (
          <CommentPin
            key={comment.id}
            comment={comment}
            talk={talk}
            isOpen={comment.id === openId}
            at={toScreen(now, comment)}
          />
        ))}
      {commentMode && at && (
        <CommentComposer
          position={toScreen(now, at)}
          onSubmit={async (text) => {
            // If this rejects, the next line isn't reached and the composer stays open with its
            // text.
            await talk.addComment(at.x, at.y, text)
            // Closes the composer only if it still stands where this comment was placed. Someone
            // may have clicked elsewhere during the sending, and that new place must stay.
            setAt((now) => (now === at ? undefined : now))
          }}
          onCancel={() => setAt(undefined)}
        />
      )}
      {comments.length > 0 && (
        <button
          type="button"
          aria-pressed={showsResolved}
          className={cn(
            'absolute top-3 left-3 z-10 flex items-center gap-1.5 rounded-lg border bg-popover px-2 py-1 text-xs shadow-popover',
            showsResolved && 'border-primary text-primary',
          )}
          onClick={() => setShowsResolved(!showsResolved)}
        >
          <MessageCircle aria-hidden className="size-3.5" />
          {counted(comments.length, 'comment')}
          {resolved > 0 && ` (${resolved} resolved)`}
        </button>
      )}
    </>
  )
}

const Pin = ({ className, children }: { className?: string; children: ReactNode }) => (
  <span
    className={cn(
      'grid size-7 place-items-center rounded-full rounded-bl-none font-medium text-white text-xs shadow-popover',
      className,
    )}
  >
    {children}
  </span>
)

interface CommentComposerProps {
  position: Point
  /**
   * Has to settle only when the comment has arrived or failed, as the composer shows itself busy
   * until then.
   */
  onSubmit: (text: string) => Promise<void>
  onCancel: () => void
}

/** Sends what was written, once. It stays in its field until it has arrived. */
function useSent(text: string, send: (text: string) => Promise<unknown>) {
  // Both shows the button as busy and bars a second sending, which Enter could start even while
  // the button is busy.
  const [isSending, setSending] = useState(false)
  const post = async () => {
    // Text of nothing but spaces isn't sent. What is sent has its outer spaces removed, so a
    // receiver that compares it with the field must trim the field as well.
    if (!text.trim() || isSending) return
    setSending(true)
    // Whoever writes tells of a failure.
    await send(text.trim()).catch(() => {})
    // Reached after a failure too, since the rejection is caught above, so another try is
    // possible.
    setSending(false)
  }
  return { post, isSending }
}

/** Enter posts, Shift and Enter begin a new line, Escape gives it up. */
function CommentComposer({ position, onSubmit, onCancel }: CommentComposerProps) {
  const [text, setText] = useState('')
  // The text isn't cleared after sending; on success the parent takes the whole composer away.
  const { post, isSending } = useSent(text, onSubmit)
  // Presses stop here, so clicking into the composer doesn't also act on what lies beneath it.
  return (
    <div
      className="absolute z-30"
      style={{ left: position.x - 12, top: position.y - 24 }}
      onPointerDown={(event) => event.stopPropagation()}
    >
      <Pin className="bg-primary-fill">
        <MessageCircle aria-hidden className="size-3.5" />
      </Pin>
      <div className="mt-1 w-56 rounded-lg border bg-popover p-2 shadow-popover">
        <Textarea
          autoFocus
          aria-label="Comment"
          placeholder="Add a comment..."
          rows={2}
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={(event) => {
            // Keys typed here must not reach handlers further up, where they could mean something
            // else.
            event.stopPropagation()
            if (event.key === 'Escape') onCancel()
            if (event.key !== 'Enter' || event.shiftKey) return
            // Keeps Enter from putting a line break into the text that is being sent.
            event.preventDefault()
            void post()
          }}
        />
        <div className="mt-2 flex justify-end gap-1.5">
          <Button variant="ghost" size="sm" onClick={onCancel}>
            Cancel
          </Button>
          <Button size="sm" disabled={!text.trim()} busy={isSending} onClick={post}>
            Post
          </Button>
        </div>
      </div>
    </div>
  )
}

interface CommentPinProps {
  comment: BoardComment
  talk: BoardComments
  at: Point
  /**
   * Whether the popover is open at first. Later changes of it have no effect on a pin that is
   * already there.
   */
  isOpen: boolean
}

function CommentPin({ comment, talk, at, isOpen: startsOpen }: CommentPinProps) {
  const { id, author_id, author_name, resolved, replies } = comment
  const { userId, canEdit } = useSlatewell()
  const [isOpen, setOpen] = useState(startsOpen)
  const [reply, setReply] = useState('')
  // Those who may edit the board can resolve and delete any comment, others only their own.
  // Replying isn't bound to this.
  const mayChange = canEdit || author_id === userId
  // The field is emptied only if it still holds what was sent. Words added while the reply was on
  // its way stay: "Yes" was sent, "Yes, but" remains.
  const { post, isSending } = useSent(reply, async (text) => {
    await talk.addReply(id, text)
    setReply((now) => (now.trim() === text ? '' : now))
  })
  // Asks first, and mentions the replies only where there are some.
  const remove = async () => {
    const isSure = await confirm({
      title: 'Delete this comment?',
      description: replies.length ? 'Its replies go with it.' : undefined,
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) void talk.deleteComment(id)
  }
  // Shifted up by its own height, so the lower left corner of the pin, the one that isn't rounded,
  // points at the place of the comment.
  return (
    <div className="absolute z-10" style={{ left: at.x, top: at.y, translate: '0 -100%' }}>
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        side="right"
        className="w-72"
        trigger={
          <button
            type="button"
            aria-label={`Comment by ${author_name}`}
            data-no-thumbnail="true"
            className={cn(resolved && 'opacity-50')}
          >
            <Pin>
              <span
                className="grid size-full place-items-center rounded-[inherit]"
                style={{ background: personColor(author_id ?? '') }}
              >
                {author_name.slice(0, 1).toUpperCase()}
              </span>
            </Pin>
          </button>
        }
      >
        <Said name={author_name} text={comment.text} at={comment.created_at}>
          {mayChange && (
            <>
              {!resolved && (
                <IconButton
                  icon={Check}
                  label="Resolve"
                  size="icon-sm"
                  onClick={() => void talk.resolveComment(id)}
                />
              )}
              <IconButton icon={Trash2} label="Delete" size="icon-sm" onClick={remove} />
            </>
          )}
        </Said>
        {replies.map((each) => (
          <Said key={each.id} name={each.author_name} text={each.text} at={each.created_at} />
        ))}
        <div className="mt-2 flex items-end gap-1.5">
          <Textarea
            aria-label="Reply"
            placeholder="Reply…"
            rows={1}
            value={reply}
            onChange={({ target }) => setReply(target.value)}
            className="min-w-0 flex-1"
            onKeyDown={(event) => {
              event.stopPropagation()
              // Shift and Enter go through to the field and begin a new line. Other keys are left
              // to the field as well.
              if (event.key !== 'Enter' || event.shiftKey) return
              event.preventDefault()
              void post()
            }}
          />
          <Button size="sm" disabled={!reply.trim()} busy={isSending} onClick={post}>
            Reply
          </Button>
        </div>
      </Popover>
    </div>
  )
}

interface SaidProps {
  name: string
  text: string
  at: string
  /**
   * Controls beside the name. The comment itself has them for those who may change it; replies
   * have none.
   */
  children?: ReactNode
}

/**
 * Shows a comment and a reply in the same form. Line breaks are kept as written, long words may
 * break anywhere so they don't widen the popover, and the direction of writing follows the text
 * itself.
 */
function Said({ name, text, at, children }: SaidProps) {
  const { moment } = useNotation()
  return (
    <div className="border-b py-2 first:pt-0">
      <div className="flex items-center gap-1">
        <span className="truncate font-medium">{name}</span>
        <span className="min-w-0 flex-1 truncate text-muted-foreground text-xs">{moment(at)}</span>
        {children}
      </div>
      <p className="whitespace-pre-wrap [overflow-wrap:anywhere]" dir="auto">
        {text}
      </p>
    </div>
  )
}
