import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip'
import type { ReactElement, ReactNode } from 'react'

/** Gives all tooltips one delay: after the first, its neighbours open at once. */
export function TooltipProvider({ children }: { children: ReactNode }) {
  return <BaseTooltip.Provider delay={400}>{children}</BaseTooltip.Provider>
}

interface TooltipProps {
  content: ReactNode
  side?: 'top' | 'right' | 'bottom' | 'left'
  /** Distance from the anchor in pixels. */
  offset?: number
  delay?: number
  /** What it explains. It needs a name of its own, since screen readers don't read tooltips. */
  children: ReactElement
}

export function Tooltip({ content, side = 'top', offset = 4, delay, children }: TooltipProps) {
  return (
    <BaseTooltip.Root>
      <BaseTooltip.Trigger delay={delay} render={children} />
      <BaseTooltip.Portal>
        <BaseTooltip.Positioner side={side} sideOffset={offset} className="z-60">
          <BaseTooltip.Popup className="max-w-72 origin-(--transform-origin) rounded-md bg-foreground px-2 py-1 text-background text-xs shadow-popover transition-[opacity,scale] duration-120 data-ending-style:scale-98 data-starting-style:scale-98 data-instant:duration-0 data-ending-style:opacity-0 data-starting-style:opacity-0">
            {content}
          </BaseTooltip.Popup>
        </BaseTooltip.Positioner>
      </BaseTooltip.Portal>
    </BaseTooltip.Root>
  )
}
