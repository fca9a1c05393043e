import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'

interface MessageListProps {
  isRunning: boolean
  count: number
  children: ReactNode
}

/** Keeps the end in view while an answer grows, unless its reader has scrolled up. */
export function MessageList({ isRunning, count, children }: MessageListProps) {
  const list = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)
  const lastTop = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new message is followed wherever the list stood.
  useLayoutEffect(() => {
    isAtEnd.current = true
    list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [count])
  useEffect(() => {
    const box = list.current
    if (!box || !content.current) return
    const growth = new ResizeObserver(() => {
      if (isAtEnd.current) box.scrollTo({ top: box.scrollHeight })
    })
    growth.observe(content.current)
    return () => growth.disconnect()
  }, [])
  return (
    <div
      ref={list}
      role="log"
      aria-label="Messages"
      aria-busy={isRunning}
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        // Only its reader scrolls up; what has grown meanwhile says nothing.
        if (scrollTop < lastTop.current) isAtEnd.current = false
        if (scrollHeight - scrollTop - clientHeight < 40) isAtEnd.current = true
        lastTop.current = scrollTop
      }}
      className="min-h-0 flex-1 overflow-y-auto px-3 py-4"
    >
      <div ref={content} className="mx-auto flex max-w-3xl flex-col gap-4">
        {children}
      </div>
    </div>
  )
}
