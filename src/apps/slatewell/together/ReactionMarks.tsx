/*
 * Draws a row of emoji chips below each element that has reactions, and on the one chosen element
 * a button to add more. ReactionMarks joins the summaries from useElementReactions with the
 * board's selection, tool and editing state, then renders one ElementChips for each element found
 * on the stage. A click on a chip and a pick in the popover take the same way back: onToggle calls
 * toggleReaction, which adds or removes the person's own reaction.
 */
import { SmilePlus } from 'lucide-react'
import { useShown } from '#core/stage/live.ts'
import { useValue } from '#core/stage/value.ts'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { useBoard } from '../board/boardContext.ts'
import type { BoardElement } from '../records/elements.ts'
import {
  elementReactionEmojis,
  type ReactionSummary,
  useElementReactions,
} from './elementReactions.ts'

/** What people think of elements, below each of them; on the selected one more can be added. */
export function ReactionMarks() {
  const board = useBoard()
  const { summaries, toggleReaction } = useElementReactions(board.lists().board.id)
  const selected = useValue(board.stage.selected)
  // Where somebody writes, the tools for that stand.
  const edited = useValue(board.edited)
  const isSelecting = useValue(board.tool) === 'select'
  // Two selected elements, another tool or an open edit leave this undefined, and then no element
  // offers the add button.
  const chosen = selected.size === 1 && !edited && isSelecting ? [...selected][0] : undefined
  // The set keeps a chosen element that already has reactions from being drawn twice: with
  // reactions on a and b, choosing b gives a, b, while choosing c gives a, b, c.
  const shown = new Set([...summaries.keys(), ...(chosen ? [chosen] : [])])
  return [...shown].map((id) => {
    // A summary can name an element that the stage does not hold; it is skipped, not drawn without
    // a place.
    const element = board.stage.element(id)
    if (!element) return null
    return (
      <ElementChips
        key={id}
        element={element}
        summary={summaries.get(id) ?? []}
        canAdd={id === chosen}
        isSelecting={isSelecting}
        onToggle={(emoji) => void toggleReaction(id, emoji)}
      />
    )
  })
}

interface ElementChipsProps {
  element: BoardElement
  summary: readonly ReactionSummary[]
  canAdd: boolean
  /** Or a tool draws across them. */
  isSelecting: boolean
  onToggle: (emoji: string) => void
}

function ElementChips({ element, summary, canAdd, isSelecting, onToggle }: ElementChipsProps) {
  // The hook sits in this component because the number of elements varies, and hooks must not run
  // in the loop above. An element with y 100 and height 40 gets its chips at 140, plus the small
  // shift below.
  const { x, y, height } = useShown(useBoard().stage.live, element)
  const chip = 'flex h-5.5 items-center gap-1 rounded-full border bg-popover px-1.5 text-2xs'
  return (
    <div
      data-stage-own
      data-no-thumbnail="true"
      className={cn(
        'absolute flex w-max origin-top-left gap-1',
        isSelecting && 'pointer-events-auto',
      )}
      style={{
        left: x,
        top: y + height,
        translate: '0 calc(6 * var(--px))',
        scale: 'calc(var(--px) / 1px)',
      }}
    >
      {summary.map(({ emoji, count, hasReacted }) => (
        <button
          key={emoji}
          type="button"
          aria-pressed={hasReacted}
          className={cn(chip, hasReacted && 'border-primary text-primary')}
          onClick={() => onToggle(emoji)}
        >
          {emoji} {count}
        </button>
      ))}
      {canAdd && (
        <Popover
          side="bottom"
          className="grid w-52 grid-cols-6 p-1"
          trigger={
            <button type="button" aria-label="React" title="React" className={chip}>
              <SmilePlus aria-hidden className="size-3.5" />
            </button>
          }
        >
          {elementReactionEmojis.map((emoji) => (
            <button
              key={emoji}
              type="button"
              className="aspect-square rounded text-lg hover:bg-accent"
              onClick={() => onToggle(emoji)}
            >
              {emoji}
            </button>
          ))}
        </Popover>
      )}
    </div>
  )
}
