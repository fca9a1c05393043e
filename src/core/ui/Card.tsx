import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

interface CardProps extends ComponentProps<'div'> {
  /** It opens something: it answers the pointer. */
  interactive?: boolean
}

const interactiveClass =
  'transition-[border-color,box-shadow,translate] duration-150 hover:-translate-y-px hover:border-input/60 hover:shadow-popover'

export function Card({ interactive, className, ...props }: CardProps) {
  return (
    <div
      {...props}
      className={cn('rounded-lg border bg-card p-4', interactive && interactiveClass, className)}
    />
  )
}

/** A card that lets a little of the page through. */
export function GlassCard({ className, ...props }: CardProps) {
  return (
    <Card
      {...props}
      className={cn('bg-transparent bg-linear-to-b from-card to-card/60', className)}
    />
  )
}
