/**
 * Draws counts as a ring of SVG circles with one radius, where a dash pattern leaves an arc of
 * each visible. A running start sets the arcs one after another, and colours go by place, shifted
 * by the offset.
 */
const palette = [
  '#10b981',
  '#14b8a6',
  '#3b82f6',
  '#8b5cf6',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#ec4899',
  '#64748b',
  '#84cc16',
]
/**
 * Places past the end begin again, so 10 gets the colour of 0; a place has to be a whole number
 * from 0 up.
 */
export const reasonColor = (place: number) => palette[place % palette.length]!

interface ReasonRingProps {
  label: string
  parts: readonly { reason: string; count: number }[]
  offset: number
}

const radius = 40
const round = 2 * Math.PI * radius
const gap = (3 / 360) * round

/** Counts as a ring; the list beside it names them. */
export function ReasonRing({ label, parts, offset }: ReasonRingProps) {
  const total = parts.reduce((sum, { count }) => sum + count, 0) || 1
  let start = 0
  return (
    <svg
      viewBox="0 0 100 100"
      className="size-28 shrink-0 -rotate-90"
      role="img"
      aria-label={label}
    >
      {parts.map(({ reason, count }, i) => {
        // Counts of 3 and 1 give lengths of about 188.5 and 62.8, and the second arc starts at
        // 188.5. The gap is taken off the drawn dash, not off `start`, so the arcs keep their
        // places.
        const length = (count / total) * round
        const from = start
        start += length
        return (
          <circle
            key={reason}
            cx={50}
            cy={50}
            r={radius}
            fill="none"
            strokeWidth={20}
            stroke={reasonColor(i + offset)}
            strokeDasharray={`${Math.max(1, length - (parts.length > 1 ? gap : 0))} ${round}`}
            strokeDashoffset={-from}
          >
            <title>{`${reason}: ${count}`}</title>
          </circle>
        )
      })}
    </svg>
  )
}
