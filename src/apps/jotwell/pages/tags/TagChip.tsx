import type { ReactNode } from 'react'
import { shadeOf } from './tagColors.ts'

/** A tag in its colour, with room for a button behind its name. */
export function TagChip({ color, children }: { color: string; children: ReactNode }) {
  return (
    <span
      style={{ background: `color-mix(in oklab, ${shadeOf(color)} 22%, transparent)` }}
      className="inline-flex h-5.5 min-w-0 items-center gap-1 rounded-sm px-1.5 text-xs"
    >
      {children}
    </span>
  )
}
