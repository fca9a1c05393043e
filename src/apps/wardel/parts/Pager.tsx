/*
 * Shows which rows of a list are on screen and moves by whole pages. It keeps no position itself:
 * from counts from 0 and belongs to the parent, which has to pass the new one back after onChange.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'

interface PagerProps {
  from: number
  size: number
  total: number
  onChange: (from: number) => void
}

/** The way through a list that is read a page at a time. */
export function Pager({ from, size, total, onChange }: PagerProps) {
  // A list that fits on one page needs no pager.
  if (total <= size) return null
  // The last page may be short: from 40, size 20 and total 45 give '41 to 45 of 45', and the next
  // button is off.
  const last = Math.min(from + size, total)
  return (
    <div className="flex shrink-0 items-center justify-end gap-2 text-muted-foreground">
      {`${writeFigure(from + 1)} to ${writeFigure(last)} of ${writeFigure(total)}`}
      <IconButton
        icon={ChevronLeft}
        label="Page before"
        disabled={from === 0}
        onClick={() => onChange(Math.max(0, from - size))}
      />
      <IconButton
        icon={ChevronRight}
        label="Next page"
        disabled={last >= total}
        onClick={() => onChange(from + size)}
      />
    </div>
  )
}
