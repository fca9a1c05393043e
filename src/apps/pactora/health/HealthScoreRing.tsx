/*
 * Draws the score as a coloured arc over a grey one of the same path, with the number beneath the
 * curve.
 */
import { bandOf } from './contractHealth.ts'

const colors = { healthy: '#10b981', warning: '#f59e0b', critical: '#ef4444' }

/** A score from 0 to 100 on half a ring. */
export function HealthScoreRing({ score, size = 120 }: { score: number; size?: number }) {
  // At size 120 the ends lie at height 80 and the radius is 52, which leaves 8 on either side for
  // the stroke.
  const base = size / 1.5
  const radius = (size - 16) / 2
  // The half circle measures about 163 then, so a score of 50 draws a dash of about 82. A score of
  // 0 skips the arc, as its round cap would leave a dot.
  const length = Math.PI * radius
  const arc = `M 8 ${base} A ${radius} ${radius} 0 0 1 ${size - 8} ${base}`
  return (
    <div className="relative shrink-0" style={{ width: size, height: base }}>
      <svg
        role="img"
        aria-label={`Health ${score} of 100`}
        width={size}
        height={base + 8}
        viewBox={`0 0 ${size} ${base + 8}`}
        fill="none"
        strokeWidth={8}
        strokeLinecap="round"
      >
        <path d={arc} className="stroke-border" />
        {score > 0 && (
          <path
            d={arc}
            stroke={colors[bandOf(score)]}
            strokeDasharray={`${(score / 100) * length} ${length}`}
            className="transition-[stroke-dasharray] duration-700"
          />
        )}
      </svg>
      <span
        aria-hidden
        className="absolute inset-x-0 bottom-1 text-center font-bold text-2xl tabular-nums"
      >
        {score}
      </span>
    </div>
  )
}
