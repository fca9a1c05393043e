/*
 * Shows the comments on one slide in a side panel, and marks the open ones as numbered pins over
 * the slide. The panel gets the comments of the whole deck from its caller, narrows them to the
 * slide in front, and sends additions, changes and deletions back through the same talk object.
 * What is selected on the stage when a comment is sent decides where its pin will stand. The pins
 * follow the stage's view, so they move along as it pans and zooms.
 */
import { Check, MessageSquare, RotateCcw, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useValue } from '#core/stage/value.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useDeck } from '../editor/deckControl.ts'
import { useDeckora } from '../parts/useDeckora.ts'
import type { DeckComment, useDeckComments } from '../records/comments.ts'

interface CommentsPanelProps {
  /**
   * Comes from the caller, so the panel starts no query for comments itself. It holds comments for
   * other slides too, which the panel needs for its links to them.
   */
  talk: ReturnType<typeof useDeckComments>
  slideId: string
  onClose: () => void
}

/** What is said about the slide in front. */
export function CommentsPanel({ talk, slideId, onClose }: CommentsPanelProps) {
  const deck = useDeck()
  const { userId, isAdmin, canEdit } = useDeckora()
  const [text, setText] = useState('')
  // Resolved comments stay in this list and are drawn faded. They are left out of the count below.
  const comments = talk.comments.filter(({ slide_id }) => slide_id === slideId)
  const open = comments.filter(({ resolved }) => !resolved).length
  // Positions, counted from 0, of the other slides that have an open comment. With open comments
  // on the first, third and fourth slide and the third in front, this is [0, 3], and the buttons
  // read 1 and 4. goTo takes the position as it is; the 1 is added for the reader alone.
  const elsewhere = deck.lists().slides.flatMap(({ id }, index) => {
    const isOpenThere = talk.comments.some((each) => each.slide_id === id && !each.resolved)
    return id !== slideId && isOpenThere ? [index] : []
  })
  const personOf = usePeople(comments.map(({ user_id }) => user_id))
  // Sends the draft. The selection is read now and not while rendering, so it is the one that
  // holds at the moment of sending.
  const add = async () => {
    const content = text.trim()
    // A draft of nothing but blanks is dropped. Otherwise the trimmed text is what gets stored.
    if (!content) return
    // A comment on one element stands beside it.
    const [element, ...others] = deck.stage.selection()
    // With exactly one element selected, the pin goes to its top right corner: x 100.4, y 200.6
    // and width 300 give 400 and 201. With none or several selected, the comment belongs to no
    // element and gets a fixed point.
    const place =
      element && !others.length
        ? {
            element_id: element.id,
            position_x: Math.round(element.x + element.width),
            position_y: Math.round(element.y),
          }
        : { position_x: 960, position_y: 540 }
    // Emptied before the wait, so the next comment can be typed while this one is being saved. The
    // content above still holds what was sent.
    setText('')
    try {
      await talk.addComment({ slide_id: slideId, content, ...place })
    } catch {
      // Puts the text back after a failure, unless something new was typed in the meantime. The
      // function form is needed to see the field as it is now; the text of this closure is from
      // before the wait.
      setText((now) => now || content)
    }
  }
  // QueryView gets the narrowed list in place of the query's data, but just once there is data.
  // Before that it stays undefined, so that loading is not taken for a slide without comments.
  return (
    <>
      <header className="flex h-11 shrink-0 items-center gap-2 border-b pr-1.5 pl-3">
        <MessageSquare aria-hidden className="size-4 text-muted-foreground" />
        <h2 className="font-medium">Comments</h2>
        {open > 0 && (
          <span className="rounded-full bg-primary-tint px-1.5 text-primary text-xs">{open}</span>
        )}
        <IconButton icon={X} label="Close" size="icon-sm" className="ml-auto" onClick={onClose} />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto p-3">
        <QueryView
          query={{ ...talk.query, data: talk.query.data && comments }}
          failure="The comments could not be loaded."
          empty={
            <p className="py-6 text-center text-muted-foreground">
              No comments yet. Add one below.
            </p>
          }
        >
          {(rows) => (
            <ul className="flex flex-col gap-2">
              {rows.map(({ id, content, resolved, created_at, user_id, author_email }) => {
                // The writer may settle and delete their own comment. Beyond that, settling takes
                // canEdit and deleting takes isAdmin.
                const isOwn = user_id === userId
                // A stored address goes first, even for one's own comment. 'You' appears where
                // there is none.
                const author = author_email ?? (isOwn ? 'You' : personOf(user_id).name)
                return (
                  <li key={id} className={cn('rounded-lg border p-2.5', resolved && 'opacity-55')}>
                    <p className="flex items-baseline gap-2 text-muted-foreground text-xs">
                      <span className="min-w-0 truncate font-medium text-foreground">{author}</span>
                      <span className="shrink-0">{timeAgo(created_at, new Date())}</span>
                    </p>
                    <p dir="auto" className="mt-1 whitespace-pre-wrap [overflow-wrap:anywhere]">
                      {content}
                    </p>
                    <div className="mt-1 flex gap-1">
                      {(canEdit || isOwn) && (
                        <Button
                          variant="ghost"
                          size="sm"
                          onClick={() => talk.settle(id, !resolved)}
                        >
                          {resolved ? <RotateCcw aria-hidden /> : <Check aria-hidden />}
                          {resolved ? 'Reopen' : 'Resolve'}
                        </Button>
                      )}
                      {(isAdmin || isOwn) && (
                        <Button variant="ghost" size="sm" onClick={() => talk.deleteComment(id)}>
                          <Trash2 aria-hidden /> Delete
                        </Button>
                      )}
                    </div>
                  </li>
                )
              })}
            </ul>
          )}
        </QueryView>
      </div>
      {elsewhere.length > 0 && (
        <p className="flex max-h-24 shrink-0 flex-wrap items-center gap-1 overflow-y-auto border-t px-3 py-2 text-muted-foreground text-xs">
          Also on slide
          {elsewhere.map((index) => (
            <Button
              key={index}
              variant="outline"
              size="sm"
              aria-label={`Comments on slide ${index + 1}`}
              className="h-6 px-2 tabular-nums"
              onClick={() => deck.goTo(index)}
            >
              {index + 1}
            </Button>
          ))}
        </p>
      )}
      <form
        className="flex gap-2 border-t p-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void add()
        }}
      >
        <input
          aria-label="Comment"
          placeholder="Add a comment..."
          maxLength={10_000}
          value={text}
          onChange={({ target }) => setText(target.value)}
          className="h-8 min-w-0 flex-1 rounded-md border bg-field px-2.5 outline-none focus:border-ring"
        />
        <Button type="submit" disabled={!text.trim()}>
          Add
        </Button>
      </form>
    </>
  )
}

interface CommentPinsProps {
  /**
   * Should be those of the slide in view: the pins leave out resolved comments but do not look at
   * slide_id.
   */
  comments: readonly DeckComment[]
  onClickPin?: (id: string) => void
}

/** Where open comments stand on the slide. */
export function CommentPins({ comments, onClickPin }: CommentPinsProps) {
  // The view gives the slide's offset and scale on the screen. Reading it through useValue redraws
  // the pins when it changes.
  const { x, y, zoom } = useValue(useDeck().stage.view)
  const open = comments.filter(({ resolved }) => !resolved)
  if (!open.length) return null
  // The layer lets the pointer through to the stage, and just the pins take clicks. Stored
  // positions are in slide units, so they are scaled and then shifted: with x 50 and zoom 0.5,
  // position 960 lands at 50 + 480 - 10 = 520. The 10 is half of a pin's 20 pixels and puts its
  // middle on the point; pins keep their size at any zoom. Their numbers count open comments, so
  // they move up when an earlier one is resolved.
  return (
    <div className="pointer-events-none absolute inset-0 z-10 overflow-hidden">
      {open.map(({ id, content, position_x, position_y }, i) => (
        <button
          key={id}
          type="button"
          title={content}
          aria-label={`Comment ${i + 1}: ${content}`}
          onClick={() => onClickPin?.(id)}
          className="pointer-events-auto absolute grid size-5 place-items-center rounded-full bg-amber-700 font-medium text-2xs text-white shadow-raised"
          style={{ left: x + position_x * zoom - 10, top: y + position_y * zoom - 10 }}
        >
          {i + 1}
        </button>
      ))}
    </div>
  )
}
