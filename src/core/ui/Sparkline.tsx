import { useId } from 'react'

interface SparklineProps {
  data: number[]
  color?: string
  /** In pixels; the height stays. */
  width?: number
}

/** The course of a figure, drawn small. */
export function Sparkline({ data, color = 'var(--primary)', width = 80 }: SparklineProps) {
  const gradient = `sparkGrad-${useId().replace(/[^\w-]/g, '')}`
  if (data.length < 2) return null
  const least = Math.min(...data)
  const range = Math.max(...data) - least || 1
  const points = data.map(
    (value, i) => `${(i * 80) / (data.length - 1)},${32 - ((value - least) / range) * 28 - 2}`,
  )
  const line = `M${points.join('L')}`
  return (
    <svg
      width={width}
      height={32}
      viewBox="0 0 80 32"
      preserveAspectRatio="none"
      aria-hidden
      className="opacity-60"
    >
      <defs>
        <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0%" stopColor={color} stopOpacity={0.3} />
          <stop offset="100%" stopColor={color} stopOpacity={0.02} />
        </linearGradient>
      </defs>
      <path d={`${line}L80,32L0,32Z`} fill={`url(#${gradient})`} />
      <path
        d={line}
        fill="none"
        stroke={color}
        strokeWidth={1.5}
        strokeLinejoin="round"
        strokeLinecap="round"
      />
    </svg>
  )
}
