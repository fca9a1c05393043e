import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

const tile = (size: number) => ({
  background: `repeating-conic-gradient(var(--accent) 0 25%, transparent 0 50%) 0 0 / ${size}px ${size}px`,
})

interface CheckerboardProps {
  /** The side of two squares, in pixels. */
  size?: number
  className?: string
  children?: ReactNode
}

/** A ground on which what is transparent can be seen. */
export const Checkerboard = ({ size = 16, className, children }: CheckerboardProps) => (
  <div style={tile(size)} className={cn('grid place-items-center overflow-clip', className)}>
    {children}
  </div>
)
