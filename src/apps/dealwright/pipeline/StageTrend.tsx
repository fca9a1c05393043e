/**
 * Turns a stage's daily counts into a small line whose color compares only the first count with
 * the last.
 */
const [width, height] = [48, 16]

/** Whether a stage fills or empties, from its number of deals day by day. */
export function StageTrend({ counts }: { counts: readonly number[] }) {
  if (counts.length < 2) return null
  // At least 1, so that a run of zeros doesn't divide by zero.
  const range = Math.max(1, ...counts)
  // With counts 0, 2, 4 the heights are 15, 8 and 1, one unit clear of either edge.
  const points = counts.map(
    (count, i) =>
      `${(i / (counts.length - 1)) * width},${height - (count / range) * (height - 2) - 1}`,
  )
  const [first, last] = [counts[0]!, counts.at(-1)!]
  const color = last > first ? '#10b981' : last < first ? '#ef4444' : '#6b7280'
  return (
    <svg
      role="img"
      aria-label={`From ${first} to ${last} deals in ${counts.length} days`}
      width={width}
      height={height}
      className="shrink-0"
    >
      <polyline
        points={points.join(' ')}
        fill="none"
        stroke={color}
        strokeWidth={1.5}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
