import type { ReactNode } from 'react'
import { cn } from '../cn.ts'

/** One control with its name, in the states that the children show. */
export function Specimen({
  title,
  className,
  children,
}: {
  title: string
  className?: string
  children: ReactNode
}) {
  return (
    <section className="mb-8">
      <h2 className="mb-2 text-muted-foreground text-xs">{title}</h2>
      <div className={cn('flex flex-wrap items-center gap-3', className)}>{children}</div>
    </section>
  )
}
