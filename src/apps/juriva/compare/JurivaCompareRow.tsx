/*
 * Draws one row of a comparison as three columns: the earlier line, the buttons to accept or
 * reject, and the later line. The row holds no state of its own; the decision comes in with the
 * row and a press goes out through onDecide. Side lays out a line with its number, and Decision is
 * one of the two buttons. Unchanged rows get no buttons, but their middle column stays so that all
 * rows line up.
 */
import { Check, Minus, Plus, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { LegalCompareRow } from './diffLegalLines.ts'

interface JurivaCompareRowProps {
  row: LegalCompareRow
  /** The navigation between changes points at it. */
  isCurrent: boolean
  /**
   * Called with the pressed button's value even when that button is already chosen. What a
   * repeated press means is up to the caller.
   */
  onDecide: (id: string, isAccepted: boolean) => void
}

/**
 * The left and right background for each type. For a line that stands on one side only, the
 * opposite side gets a muted ground that marks the gap.
 */
const tints = {
  unchanged: ['', ''],
  modified: ['bg-warning-tint', 'bg-warning-tint'],
  removed: ['bg-destructive-tint', 'bg-muted/50'],
  added: ['bg-muted/50', 'bg-success-tint'],
} as const

/** A line of the earlier text beside the one of the later text, and what is decided about it. */
export function JurivaCompareRow({ row, isCurrent, onDecide }: JurivaCompareRowProps) {
  // With tokens, each side is drawn piece by piece and only the pieces that differ are
  // highlighted. Without them the line is drawn whole, and the side where it doesn't exist stays
  // empty.
  const { id, type, leftNum, rightNum, leftText, rightText, tokens, accepted } = row
  const [leftTint, rightTint] = tints[type]
  // Null means undecided, so the test is against null and not for truth: a rejected row, with
  // accepted false, fades just like an accepted one.
  const isDecided = accepted !== null
  return (
    <div
      id={`diff-${id}`}
      className={cn(
        'group grid min-h-6 scroll-my-24 grid-cols-[1fr_2.5rem_1fr] text-sm',
        isCurrent && 'inset-ring-2 inset-ring-primary/30',
        isDecided && 'opacity-60',
      )}
    >
      <Side
        number={leftNum}
        className={cn(leftTint, type === 'unchanged' && 'text-muted-foreground')}
      >
        {type === 'removed' && <Minus aria-label="Removed:" className="mr-1 inline size-3" />}
        {tokens
          ? tokens.left.map(({ op, text }, i) => (
              <span
                // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other name and never move.
                key={i}
                className={cn(op === 'delete' && 'rounded-sm bg-destructive/25')}
              >
                {text}
              </span>
            ))
          : type !== 'added' && (
              <span className={cn(type === 'removed' && 'text-destructive')}>{leftText}</span>
            )}
      </Side>
      <div className="flex items-start justify-center gap-0.5 border-x pt-0.5">
        {type !== 'unchanged' && (
          <>
            <Decision
              label="Accept change"
              isChosen={accepted === true}
              className="aria-pressed:bg-success"
              onClick={() => onDecide(id, true)}
            >
              <Check aria-hidden className="size-3" />
            </Decision>
            <Decision
              label="Reject change"
              isChosen={accepted === false}
              className="aria-pressed:bg-destructive"
              onClick={() => onDecide(id, false)}
            >
              <X aria-hidden className="size-3" />
            </Decision>
          </>
        )}
      </div>
      <Side
        number={rightNum}
        className={cn(rightTint, type === 'unchanged' && 'text-muted-foreground')}
      >
        {type === 'added' && <Plus aria-label="Added:" className="mr-1 inline size-3" />}
        {tokens
          ? tokens.right.map(({ op, text }, i) => (
              <span
                // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other name and never move.
                key={i}
                className={cn(op === 'insert' && 'rounded-sm bg-success/25')}
              >
                {text}
              </span>
            ))
          : type !== 'removed' && (
              <span className={cn(type === 'added' && 'text-success')}>{rightText}</span>
            )}
      </Side>
    </div>
  )
}

interface SideProps {
  /**
   * Undefined where this side has no line. The gutter is then empty but keeps its width, so the
   * texts stay aligned.
   */
  number: number | undefined
  className: string
  children: ReactNode
}

/**
 * The number can't be selected, so copying text out of the comparison leaves the line numbers
 * behind. Line breaks and runs of blanks in the text are kept, and long words may break.
 */
const Side = ({ number, className, children }: SideProps) => (
  <div className={cn('flex min-w-0', className)}>
    <span className="w-10 shrink-0 select-none pt-0.5 pr-2 text-right text-muted-foreground text-xs tabular-nums">
      {number}
    </span>
    <span className="wrap-anywhere min-w-0 flex-1 whitespace-pre-wrap px-2 py-0.5">{children}</span>
  </div>
)

interface DecisionProps {
  label: string
  /**
   * False for both buttons while nothing is decided, and for at most one of them afterwards true.
   */
  isChosen: boolean
  className: string
  onClick: () => void
  children: ReactNode
}

/**
 * A button that isn't chosen is out of sight until the row is hovered or holds the focus, while a
 * chosen one stays visible. The label serves as tooltip and as the accessible name, because the
 * icon is hidden from screen readers.
 */
const Decision = ({ label, isChosen, className, onClick, children }: DecisionProps) => (
  <Tooltip content={label}>
    <button
      type="button"
      aria-label={label}
      aria-pressed={isChosen}
      onClick={onClick}
      className={cn(
        'grid size-4.5 place-items-center rounded-sm text-muted-foreground hover:bg-accent aria-pressed:text-card',
        !isChosen && 'not-group-hover:not-group-focus-within:out-of-sight',
        className,
      )}
    >
      {children}
    </button>
  </Tooltip>
)
