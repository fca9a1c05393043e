import { Ring } from '#core/ui/Ring.tsx'
import { useProseloSettings } from '#core/writing/useProseloSettings.ts'
import { getScoreGrade } from './grades.ts'

interface ScoreRingProps {
  /** Nothing says yet how good the text is without one. */
  score?: number
  /** Checked by rules alone, which overlook what takes understanding. */
  isRough?: boolean
}

/** How good a text is, as a ring in the colours of its grade. */
export function ScoreRing({ score: known, isRough }: ScoreRingProps) {
  const { settings } = useProseloSettings()
  const score = known ?? 100
  const { label, icon: Icon, colors } = getScoreGrade(score)
  return (
    <div className="flex items-center gap-4 px-1 pt-1">
      <svg aria-hidden className="absolute size-0">
        <linearGradient id="score-colors">
          <stop stopColor={colors[0]} />
          <stop offset="1" stopColor={colors[1]} />
        </linearGradient>
      </svg>
      <span
        className="rounded-full"
        style={{ boxShadow: `0 0 24px color-mix(in srgb, ${colors[0]} 28%, transparent)` }}
      >
        <Ring
          label={`Score ${score} of 100`}
          fraction={score / 100}
          size={72}
          strokeWidth={6}
          color="url(#score-colors)"
          className={
            settings.animations ? undefined : '[&_circle]:animate-none [&_circle]:transition-none'
          }
        >
          <span className="text-xl">{score}</span>
        </Ring>
      </span>
      <div>
        <p className="flex items-center gap-1.5 font-semibold text-lg">
          {known !== undefined && (
            <Icon aria-hidden className="size-4" style={{ color: colors[0] }} />
          )}
          {known === undefined
            ? 'Not checked yet'
            : isRough && score === 100
              ? 'No mistakes found'
              : label}
        </p>
        <p className="text-muted-foreground text-xs">out of 100</p>
      </div>
    </div>
  )
}
