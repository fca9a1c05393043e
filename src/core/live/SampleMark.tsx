import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'

/** Stands above samples, so that nobody takes them for their own figures. */
export const SampleMark = ({
  className,
  children,
}: {
  className?: string
  children?: ReactNode
}) => (
  <Notice tone="warning" className={cn('mb-2 text-xs', className)} title="Samples">
    Try anything: nothing is kept. {children}
  </Notice>
)
