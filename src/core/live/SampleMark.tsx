import type { ReactNode } from 'react'
import { Notice } from '#core/ui/Notice.tsx'

/** Stands above samples, so that nobody takes them for their own figures. */
export const SampleMark = ({ children }: { children?: ReactNode }) => (
  <Notice tone="warning" className="mx-2 mb-2 text-xs" title="Samples">
    Try anything: nothing is kept. {children}
  </Notice>
)
