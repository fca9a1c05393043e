import { Tooltip } from '@base-ui/react/tooltip'
import { Clock } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { daysBetween } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { formatSpan } from './spans.ts'
import type { TimelineItem } from './Timeline.tsx'

interface TimelineTipProps {
  scroller: HTMLElement | null
  items: readonly TimelineItem[]
}

interface Tip {
  item: TimelineItem
  anchor: Element
}

const delay = 400

/** Tells a bar's title, days and length while the pointer rests on it. One serves all bars. */
export function TimelineTip({ scroller, items }: TimelineTipProps) {
  const [tip, setTip] = useState<Tip>()
  const latest = useRef(items)
  latest.current = items
  useEffect(() => {
    if (!scroller) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const hide = () => {
      clearTimeout(timer)
      setTip(undefined)
    }
    const rest = ({ target, buttons }: PointerEvent) => {
      hide()
      const anchor = (target as Element).closest<HTMLElement>('[data-bar]')
      const item = latest.current.find(({ id }) => id === anchor?.dataset.bar)
      if (anchor && item && buttons === 0) timer = setTimeout(() => setTip({ item, anchor }), delay)
    }
    const events = ['pointerdown', 'pointerleave', 'scroll'] as const
    scroller.addEventListener('pointerover', rest)
    for (const event of events) scroller.addEventListener(event, hide)
    return () => {
      clearTimeout(timer)
      scroller.removeEventListener('pointerover', rest)
      for (const event of events) scroller.removeEventListener(event, hide)
    }
  }, [scroller])
  const { title, span, color = 'var(--primary)' } = tip?.item ?? {}
  if (!tip || !span) return null
  return (
    <Tooltip.Root open>
      <Tooltip.Portal>
        <Tooltip.Positioner anchor={tip.anchor} sideOffset={4} className="z-60">
          <Tooltip.Popup className="pointer-events-none max-w-72 rounded-md bg-foreground px-2 py-1.5 text-background text-xs shadow-popover">
            <div style={{ background: color }} className="mb-1 h-0.5 rounded-full" />
            <div className="break-words font-medium">{title}</div>
            <div>{formatSpan(span)}</div>
            <div className="flex items-center gap-1">
              <Clock aria-hidden className="size-3" />
              {plural(daysBetween(span.start, span.end) + 1, 'day')}
            </div>
          </Tooltip.Popup>
        </Tooltip.Positioner>
      </Tooltip.Portal>
    </Tooltip.Root>
  )
}
