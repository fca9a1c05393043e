/*
 * Draws a pressable version of something, marked with a border, a tint and a check when chosen. It
 * keeps no state: the parent decides which side is chosen.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

interface ChoiceButtonProps {
  /**
   * Affects just the colours of the chosen look, sky blue for Outlook and the theme's primary for
   * Dealwright.
   */
  side: 'outlook' | 'dealwright'
  /**
   * Also sets `aria-pressed`, since the check mark is hidden from screen readers.
   */
  isChosen: boolean
  onClick: () => void
  children: ReactNode
}

/** One of two versions that stand side by side. */
export const ChoiceButton = ({ side, isChosen, onClick, children }: ChoiceButtonProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onClick}
    className={cn(
      'flex min-w-0 items-start gap-2 rounded-md border bg-field px-2.5 py-1.5 text-left hover:bg-muted',
      isChosen &&
        (side === 'outlook'
          ? 'border-[#0ea5e9] bg-[#0ea5e9]/10 hover:bg-[#0ea5e9]/15'
          : 'border-primary bg-primary-tint hover:bg-primary-tint'),
    )}
  >
    <span className="min-w-0 flex-1 break-words">{children}</span>
    {isChosen && <Check aria-hidden className="mt-0.5 size-4 shrink-0" />}
  </button>
)
