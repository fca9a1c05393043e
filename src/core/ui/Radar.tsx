import { clamp } from '#lib/number.ts'
import { Legend } from './Bar.tsx'
import { chartColor } from './chartColor.ts'

interface RadarShape {
  name: string
  /** One for each axis, from 0 to the most of that axis. */
  values: readonly number[]
  color?: string
  isDashed?: boolean
}

interface RadarProps {
  /** What is compared: "This campaign and the average". */
  label: string
  axes: readonly { label: string; most: number }[]
  shapes: readonly RadarShape[]
}

const center = 120
const radius = 86
const place = (axis: number, count: number, distance: number) => {
  const angle = (axis / count) * 2 * Math.PI
  return [center + Math.sin(angle) * distance, center - Math.cos(angle) * distance] as const
}
const closed = (points: readonly (readonly [number, number])[]) =>
  points.map((point) => point.map((at) => at.toFixed(1)).join()).join(' ')

/** A few things side by side on several scales: the wider a shape, the more it has of each. */
export function Radar({ label, axes, shapes }: RadarProps) {
  const ring = (part: number) => closed(axes.map((_, i) => place(i, axes.length, radius * part)))
  const said = shapes
    .map(
      ({ name, values }) =>
        `${name}: ${axes.map((axis, i) => `${axis.label} ${values[i]}`).join(', ')}`,
    )
    .join('; ')
  return (
    <figure className="flex flex-col items-center gap-2">
      <figcaption className="sr-only">{`${label}. ${said}`}</figcaption>
      <svg viewBox="-40 0 320 240" aria-hidden className="w-full max-w-80">
        {[0.25, 0.5, 0.75, 1].map((part) => (
          <polygon key={part} points={ring(part)} fill="none" className="stroke-border" />
        ))}
        {shapes.map(({ name, values, color, isDashed }, i) => (
          <polygon
            key={name}
            points={closed(
              values.map((value, axis) =>
                place(axis, axes.length, radius * clamp(value / (axes[axis]?.most || 1), 0, 1)),
              ),
            )}
            fill={color ?? chartColor(i)}
            fillOpacity={isDashed ? 0 : 0.12}
            stroke={color ?? chartColor(i)}
            strokeWidth={1.5}
            strokeDasharray={isDashed ? '4 3' : undefined}
            strokeLinejoin="round"
          />
        ))}
        {axes.map((axis, i) => {
          const [x, y] = place(i, axes.length, radius + 12)
          return (
            <text
              key={axis.label}
              x={x}
              y={y + 4}
              textAnchor={Math.abs(x - center) < 5 ? 'middle' : x > center ? 'start' : 'end'}
              className="fill-muted-foreground text-[10px]"
            >
              {axis.label}
            </text>
          )
        })}
      </svg>
      <Legend
        className="justify-center"
        parts={shapes.map(({ name, color }, i) => ({
          id: name,
          label: name,
          value: 0,
          color: color ?? chartColor(i),
        }))}
      />
    </figure>
  )
}
