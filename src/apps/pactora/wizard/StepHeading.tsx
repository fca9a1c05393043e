/*
 * Lays out the title and hint of a wizard step, with optional children beside them that wrap below
 * when space is short.
 */
import type { ReactNode } from 'react'

interface StepHeadingProps {
  title: string
  hint: string
  children?: ReactNode
}

export const StepHeading = ({ title, hint, children }: StepHeadingProps) => (
  <div className="flex flex-wrap items-start justify-between gap-3">
    <div className="min-w-0">
      <h3 className="font-semibold">{title}</h3>
      <p className="text-muted-foreground">{hint}</p>
    </div>
    {children}
  </div>
)
