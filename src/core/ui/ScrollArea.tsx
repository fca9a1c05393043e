import { ScrollArea as BaseScrollArea } from '@base-ui/react/scroll-area'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'

interface ScrollAreaProps {
  /** With height, or a maximum of it. */
  className?: string
  children: ReactNode
}

const barClass =
  'flex rounded-full opacity-0 transition-opacity data-hovering:opacity-100 data-scrolling:opacity-100 data-scrolling:duration-0'

/** Scrolls without a bar that takes room; it fades at an edge behind which there is more. */
export function ScrollArea({ className, children }: ScrollAreaProps) {
  return (
    <BaseScrollArea.Root className={cn('relative flex min-h-0 flex-col', className)}>
      <BaseScrollArea.Viewport
        data-scroller
        className="min-h-0 flex-1 overscroll-contain rounded-[inherit] mask-linear-180 mask-linear-from-[calc(100%-min(1.5rem,var(--scroll-area-overflow-y-end,0px)))] mask-linear-to-100%"
      >
        <BaseScrollArea.Content>{children}</BaseScrollArea.Content>
      </BaseScrollArea.Viewport>
      <BaseScrollArea.Scrollbar className={cn(barClass, 'w-2 p-0.5')}>
        <BaseScrollArea.Thumb className="w-full rounded-full bg-muted-foreground/50" />
      </BaseScrollArea.Scrollbar>
      <BaseScrollArea.Scrollbar orientation="horizontal" className={cn(barClass, 'h-2 p-0.5')}>
        <BaseScrollArea.Thumb className="h-full rounded-full bg-muted-foreground/50" />
      </BaseScrollArea.Scrollbar>
    </BaseScrollArea.Root>
  )
}
