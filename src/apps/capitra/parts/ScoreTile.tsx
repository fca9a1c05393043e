/*
 * Draws a score as a small coloured square, its look taken from the first band that the score
 * reaches.
 */
import { cn } from '#core/ui/cn.ts'

/**
 * Highest bound first, since the search stops at the first match: 55 misses 70 and takes the look
 * of 40.
 */
const bands: readonly (readonly [from: number, look: string])[] = [
  [70, 'bg-success-tint text-success'],
  [40, 'bg-warning-tint text-warning'],
  [0, 'bg-destructive-tint text-destructive'],
]

/** A score of 0 to 100; a dash before anything was rated. */
export const ScoreTile = ({ score }: { score: number | undefined }) => (
  <span
    title={score === undefined ? 'No clause is rated yet' : `${score} of 100`}
    className={cn(
      'flex size-10 shrink-0 items-center justify-center rounded-md font-semibold tabular-nums',
      bands.find(([from]) => score !== undefined && score >= from)?.[1] ??
        'bg-accent text-muted-foreground',
    )}
  >
    {score ?? '—'}
  </span>
)
