import { Ring } from '#core/ui/Ring.tsx'
import { scoreColour } from '#lib/grants/cohort.ts'

interface ScoreRingProps {
  score: number
  max: number
}

export function ScoreRing({ score, max }: ScoreRingProps) {
  const fraction = max > 0 ? score / max : 0
  return (
    <Ring
      label={`Score ${score} of ${max}`}
      fraction={fraction}
      size={44}
      strokeWidth={5}
      color={scoreColour(fraction)}
    >
      <span className="flex flex-col items-center leading-none">
        {score}
        <span className="font-normal text-[0.5rem] text-muted-foreground">/ {max}</span>
      </span>
    </Ring>
  )
}
