import { createElement } from 'react'
import { cn } from '#core/ui/cn.ts'
import './shimmer.css'

interface ShimmerTextProps {
  children: string
  as?: 'p' | 'span' | 'div'
  className?: string
  /** Seconds for each sweep. */
  duration?: number
  /** Pixels of highlight for each character. */
  spread?: number
}

/** A text over which a highlight moves, while something is being worked on. */
export const ShimmerText = ({
  children,
  as = 'p',
  className,
  duration = 2,
  spread = 2,
}: ShimmerTextProps) =>
  createElement(
    as,
    {
      className: cn('shimmer-text', className),
      style: {
        '--shimmer-spread': `${children.length * spread}px`,
        animationDuration: `${duration}s`,
      },
    },
    children,
  )
