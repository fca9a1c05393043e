import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'

/** What is known of one thing: a name and a value to each line. */
export function Facts({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <dl className={cn('grid grid-cols-[auto_1fr] gap-x-6 gap-y-1.5', className)}>{children}</dl>
  )
}

/** A line of `Facts`, left out as long as it has no value. */
export function Fact({ label, children }: { label: ReactNode; children: ReactNode }) {
  if (!children) return null
  return (
    <>
      <dt className="text-muted-foreground">{label}</dt>
      <dd className="min-w-0 break-words tabular-nums">{children}</dd>
    </>
  )
}
