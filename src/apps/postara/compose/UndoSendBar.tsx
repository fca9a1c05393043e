/*
 * Shows a countdown ring with an undo button and calls onConfirm once the seconds run out. An
 * interval works out the seconds left from a fixed end time, and that number drives both the digit
 * and the ring. Undo only calls onUndo; the countdown itself ends by reaching zero or by cleanup
 * on unmount or a new delay.
 */
import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

interface UndoSendBarProps {
  /** Seconds until it leaves. */
  delay: number
  onUndo: () => void
  onConfirm: () => void
}

/**
 * Circumference of the ring, about 56.5. With delay 10 and left 4 the offset is 0.6 of that, so 40
 * percent stays drawn.
 */
const length = 2 * Math.PI * 9

/** Holds a letter back for a moment. It leaves without this bar, too. */
export function UndoSendBar({ delay, onUndo, onConfirm }: UndoSendBarProps) {
  const { t, dir } = useMailLocale()
  const [left, setLeft] = useState(delay)
  // The ref holds the newest callback, so a parent that passes a new function on each render does
  // not restart the countdown.
  const confirm = useRef(onConfirm)
  confirm.current = onConfirm
  useEffect(() => {
    // A fixed end keeps late or throttled ticks from adding up to a longer wait.
    const end = Date.now() + delay * 1000
    const timer = setInterval(() => {
      // Rounding up means 0 appears only once the end is reached: 0.2 seconds left still shows 1.
      const rest = Math.max(0, Math.ceil((end - Date.now()) / 1000))
      setLeft(rest)
      if (rest > 0) return
      clearInterval(timer)
      confirm.current()
    }, 250)
    return () => clearInterval(timer)
  }, [delay])
  return (
    <div
      dir={dir}
      role="status"
      className="fixed bottom-4 left-1/2 z-50 flex -translate-x-1/2 animate-appear items-center gap-3 rounded-lg border bg-popover px-3 py-2 shadow-lg"
    >
      <span className="relative grid size-6 place-items-center text-xs tabular-nums">
        <svg aria-hidden viewBox="0 0 24 24" className="absolute inset-0 -rotate-90 text-primary">
          <circle
            cx="12"
            cy="12"
            r="9"
            fill="none"
            stroke="currentColor"
            strokeWidth="2"
            strokeDasharray={length}
            strokeDashoffset={length * (1 - left / delay)}
          />
        </svg>
        {left}
      </span>
      {t('undoSend.leaving')}
      <Button size="sm" variant="outline" onClick={onUndo}>
        {t('undoSend.undo')}
      </Button>
    </div>
  )
}
