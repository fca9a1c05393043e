/*
 * Turns the four ownership percentages of a round's outcome into a ring with a legend, and repeats
 * the founders' percentage in the middle. Ring and legend read the same list, so their colours and
 * order agree.
 */
import { Legend } from '#core/ui/Bar.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { PartsRing } from '../PartsRing.tsx'
import type { RoundOutcome } from './roundOutcome.ts'

/**
 * In `roundOutcome` each holder falls into exactly one of these four groups, so together they
 * cover the whole final ownership.
 */
type Ownership = Pick<
  RoundOutcome,
  'founderOwnershipPost' | 'esopPost' | 'existingInvestorsPost' | 'newInvestorsPost'
>

interface RoundOwnershipRingProps {
  result: Ownership
  size?: number
}

/** Who owns the company after a round. */
export function RoundOwnershipRing({ result, size = 140 }: RoundOwnershipRingProps) {
  const { figure } = useNotation()
  const percent = (value: number) => `${figure(value, 1)}%`
  // The text is added to every part in one step at the end, which keeps the legend's rounding
  // equal to the figure in the centre.
  const parts = [
    { id: 'founders', label: 'Founders', value: result.founderOwnershipPost, color: '#10b981' },
    { id: 'team', label: 'ESOP', value: result.esopPost, color: '#8b5cf6' },
    {
      id: 'existing',
      label: 'Existing Inv.',
      value: result.existingInvestorsPost,
      color: '#3b82f6',
    },
    { id: 'new', label: 'New Investors', value: result.newInvestorsPost, color: '#f59e0b' },
  ].map((part) => ({ ...part, text: `(${percent(part.value)})` }))
  return (
    <div className="flex flex-col items-center gap-3">
      <PartsRing label="Ownership after the round" parts={parts} size={size} strokeWidth={18}>
        <span className="font-semibold text-lg tabular-nums">
          {percent(result.founderOwnershipPost)}
        </span>
        <span className="text-muted-foreground text-xs">Founder</span>
      </PartsRing>
      <Legend parts={parts} className="justify-center" />
    </div>
  )
}
