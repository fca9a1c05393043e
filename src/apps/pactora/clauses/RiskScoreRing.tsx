/*
 * Draws a score as an SVG ring: a faint full circle, a coloured arc over it and the number in the
 * middle. The arc's colour and the label read to screen readers both come from the risk level the
 * score falls in.
 */
import { riskLevelForScore, riskLevels } from '#lib/contracts/contracts.ts'

const radii = { sm: 18, md: 24, lg: 32 }

interface RiskScoreRingProps {
  score: number
  size?: keyof typeof radii
}

/** A risk from 0 to 100 as a ring that fills clockwise from the top. */
export function RiskScoreRing({ score, size = 'md' }: RiskScoreRingProps) {
  const radius = radii[size]
  const stroke = size === 'sm' ? 3 : 4
  // At md this is 24 + 4 = 28, so the drawing is 56 wide and the stroke, which reaches 26 from the
  // centre, isn't cut off.
  const middle = radius + stroke
  // The dash is a share of this: at md about 150.8, so a score of 25 draws 37.7. Above 100 the
  // ring just stays full.
  const length = 2 * Math.PI * radius
  const { color, label } = riskLevels[riskLevelForScore(score)]
  return (
    <svg
      role="img"
      aria-label={`Risk ${score} of 100: ${label}`}
      width={2 * middle}
      height={2 * middle}
      className="shrink-0"
    >
      <circle
        cx={middle}
        cy={middle}
        r={radius}
        fill="none"
        strokeWidth={stroke}
        className="stroke-muted-foreground/30"
      />
      <circle
        cx={middle}
        cy={middle}
        r={radius}
        fill="none"
        stroke={color}
        strokeWidth={stroke}
        strokeLinecap="round"
        strokeDasharray={`${(Math.min(score, 100) / 100) * length} ${length}`}
        transform={`rotate(-90 ${middle} ${middle})`}
        className="transition-[stroke-dasharray] duration-700"
      />
      <text
        x={middle}
        y={middle}
        textAnchor="middle"
        dominantBaseline="central"
        className="fill-foreground font-bold text-xs"
      >
        {score}
      </text>
    </svg>
  )
}
