import { Repeat } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { counted } from '#core/ui/notation.ts'
import { sum } from '#lib/number.ts'
import { groupRepetitions, type Propagation, propagations } from '../parts/repetitions.ts'
import type { Segment } from '../records/segments.ts'

interface PropagationBarProps {
  segments: readonly Segment[]
  onPropagate: (repeated: readonly Propagation[]) => void
}

/** Offers what is translated already to the empty segments with the same words. Below them, so that no row moves. */
export function PropagationBar({ segments, onPropagate }: PropagationBarProps) {
  // Nobody waits for it while they type.
  const settled = useDeferredValue(segments)
  const waiting = useMemo(() => propagations(settled), [settled])
  // Sources stay as they are, and there may be fifty thousand.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  const groups = useMemo(() => [...groupRepetitions(settled).values()], [settled.length])
  if (waiting.length === 0) return null
  const repeated = sum(groups.map(({ segmentIds }) => segmentIds.length))
  return (
    <p className="flex shrink-0 items-center gap-2 border-t px-4 py-1.5 text-muted-foreground">
      <Repeat aria-hidden className="size-4" />
      {counted(groups.length, 'repetition group')} ({counted(repeated, 'segment')})
      <Button
        size="sm"
        variant="outline"
        className="ml-auto"
        onClick={() => onPropagate(propagations(segments))}
      >
        Propagate ({waiting.length})
      </Button>
    </p>
  )
}
