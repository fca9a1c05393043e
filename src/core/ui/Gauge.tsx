import { clamp } from '#lib/number.ts'

interface GaugeProps {
  /** What is measured: "Reputation". */
  label: string
  /** From 0 to 100; nothing while there is nothing to judge. */
  score: number | null | undefined
  /** In place of the score. */
  text?: string
  size?: number
}

/** Good, so-so and bad, by the bounds that all scores share. */
export const scoreColor = (score: number): string =>
  score >= 70 ? 'var(--success)' : score >= 40 ? 'var(--warning)' : 'var(--destructive)'

/** A score as a half circle that fills from the left. */
export function Gauge({ label, score, text, size = 120 }: GaugeProps) {
  const radius = (size - 10) / 2
  const arc = `M5,${size / 2 + 5} A${radius},${radius} 0 0 1 ${size - 5},${size / 2 + 5}`
  const part = clamp((score ?? 0) / 100, 0, 1)
  const shown = text ?? (score ?? '—').toString()
  return (
    <figure aria-label={`${label}: ${shown}`} className="flex flex-col items-center">
      <svg width={size} height={size / 2 + 10} aria-hidden>
        <path d={arc} fill="none" strokeWidth={7} strokeLinecap="round" className="stroke-accent" />
        {part > 0 && (
          <path
            d={arc}
            fill="none"
            strokeWidth={7}
            strokeLinecap="round"
            pathLength={1}
            strokeDasharray="1 1"
            strokeDashoffset={1 - part}
            stroke={scoreColor(score ?? 0)}
            className="transition-[stroke-dashoffset] duration-500"
          />
        )}
        <text
          x="50%"
          y={size / 2}
          textAnchor="middle"
          className="fill-foreground font-semibold text-xl tabular-nums"
        >
          {shown}
        </text>
      </svg>
      <figcaption className="text-muted-foreground text-xs">{label}</figcaption>
    </figure>
  )
}
