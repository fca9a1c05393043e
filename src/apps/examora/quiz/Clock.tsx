import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'

interface ClockProps {
  endsAt: string | null
  /** How far the server's clock is ahead of this one, in milliseconds. */
  ahead: number
  isHidden?: boolean
  onEnd: () => void
}

const two = (value: number) => String(value).padStart(2, '0')

/** What is left of the time, by the server's clock. */
export function Clock({ endsAt, ahead, isHidden, onEnd }: ClockProps) {
  const leftNow = () => (endsAt ? Math.ceil((Date.parse(endsAt) - Date.now() - ahead) / 1000) : 0)
  const [left, setLeft] = useState(leftNow)
  // biome-ignore lint/correctness/useExhaustiveDependencies: counted anew when the end moves.
  useEffect(() => {
    if (!endsAt) return
    setLeft(leftNow())
    const timer = setInterval(() => setLeft(leftNow()), 1000)
    return () => clearInterval(timer)
  }, [endsAt, ahead])
  const isOver = endsAt !== null && left <= 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once.
  useEffect(() => {
    if (isOver) onEnd()
  }, [isOver])
  if (!endsAt) return null
  const shown = Math.max(0, left)
  const minutes = Math.ceil(shown / 60)
  const isClose = shown <= 300
  return (
    <>
      {!(isHidden && !isClose) && (
        <span
          aria-hidden
          className={cn(
            'rounded-lg px-2.5 py-1 font-medium tabular-nums',
            isClose ? 'bg-warning-tint text-warning' : 'bg-muted',
          )}
        >
          {shown >= 3600 && `${Math.floor(shown / 3600)}:`}
          {two(Math.floor((shown % 3600) / 60))}:{two(shown % 60)}
        </span>
      )}
      {/* Said at the moments that matter, and not each second. */}
      <span role="timer" aria-live="polite" className="sr-only">
        {[30, 15, 10, 5, 2, 1].includes(minutes) ? `${minutes} minutes left` : ''}
      </span>
    </>
  )
}
