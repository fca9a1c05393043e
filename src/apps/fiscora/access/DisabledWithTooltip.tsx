import { cloneElement, isValidElement, type MouseEvent, type ReactNode } from 'react'
import { Tooltip } from '#core/ui/Tooltip.tsx'

interface DisabledWithTooltipProps {
  /** Why it can't be used. */
  tooltip: string
  children: ReactNode
}

const stopClick = (event: MouseEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

/** A control that can't be used, and whose reason can be read with the pointer and the keyboard. */
export function DisabledWithTooltip({ tooltip, children }: DisabledWithTooltipProps) {
  const control = isValidElement<Record<string, unknown>>(children)
    ? cloneElement(children, {
        disabled: true,
        'aria-disabled': true,
        tabIndex: -1,
        onClick: stopClick,
      })
    : children
  return (
    <Tooltip content={tooltip} offset={6} delay={150}>
      {/* A disabled control takes no focus, so its reason hangs on what stands around it. */}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the reason has to be reachable by keyboard. */}
      <span role="note" tabIndex={0} aria-label={tooltip} className="inline-flex rounded-md">
        {control}
      </span>
    </Tooltip>
  )
}
