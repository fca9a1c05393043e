import type { ComponentProps } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import type { GlossaryTerm } from './glossary.ts'
import { TermInfoTooltip } from './TermInfoTooltip.tsx'

interface TermFieldProps extends ComponentProps<typeof Field> {
  term: GlossaryTerm
}

/** A field whose word is explained beside its label, outside the name that screen readers say. */
export function TermField({ term, className, ...props }: TermFieldProps) {
  return (
    <div className={cn('relative min-w-0', className)}>
      <Field {...props} />
      <TermInfoTooltip term={term} className="absolute top-1 right-0.5" />
    </div>
  )
}
