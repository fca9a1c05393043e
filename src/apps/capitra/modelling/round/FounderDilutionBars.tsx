/*
 * Draws one bar for each set of terms, with the founders' ownership before the round as the full
 * width. The green part is what they keep and the red part takes up the rest, so bars compare
 * terms only when all entries start from the same ownership.
 */
import type { ReactNode } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import type { RoundOutcome } from './roundOutcome.ts'

interface FounderDilutionBarsProps {
  /**
   * Ids serve as React keys, so they must be unique across everything compared.
   */
  entries: readonly {
    id: string
    name: string
    result: Pick<RoundOutcome, 'founderOwnershipPost' | 'dilution'>
    /** What can be done with these terms. */
    menu?: ReactNode
  }[]
  /** The founders' part before the round, in percent. */
  before?: number
}

/** What each set of terms leaves the founders, side by side. */
export function FounderDilutionBars({ entries, before = 80 }: FounderDilutionBarsProps) {
  const { figure } = useNotation()
  // A whole percentage is written without decimals and any other with one: 80 as it is, 72.5 with
  // its half.
  return (
    <div className="flex flex-col gap-3">
      <p className="flex justify-between text-muted-foreground text-xs tabular-nums">
        <span>0%</span>
        <span>Pre-Round ({figure(before, before % 1 ? 1 : 0)}%)</span>
      </p>
      <ul className="flex flex-col gap-3">
        {entries.map(({ id, name, result, menu }) => {
          // This is a percentage of the whole company, while the bar is relative to `before`:
          // keeping 60 of 80 gives a share of 0.75 and a bar three quarters green, beside a text
          // that says 60. The share is capped at 1 and is 0 when there was nothing before.
          const kept = result.founderOwnershipPost
          // The bar is as wide as what the founders had.
          const share = before > 0 ? Math.min(1, kept / before) : 0
          return (
            <li key={id}>
              <p className="flex min-h-7 items-center gap-2">
                <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
                <span className="text-success tabular-nums">{figure(kept, 1)}%</span>
                {menu}
              </p>
              <div className="relative flex h-6 overflow-hidden rounded-md border border-dashed bg-success/10">
                <span
                  className="bg-success/40 transition-[width] duration-300"
                  style={{ width: `${share * 100}%` }}
                />
                <span className="flex-1 bg-destructive/20" />
                <span className="absolute inset-y-0 right-2 flex items-center text-xs tabular-nums">
                  -{figure(result.dilution, 1)}% dilution
                </span>
              </div>
            </li>
          )
        })}
      </ul>
    </div>
  )
}
