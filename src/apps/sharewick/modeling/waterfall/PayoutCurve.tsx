import { memo, type PointerEvent, useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import type { CurvePoint, preparePayoutCurve } from '#lib/equity/waterfall/curve.ts'
import type { WaterfallBreakpoint } from '#lib/equity/waterfall/waterfall.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { clamp } from '#lib/number.ts'
import { type Scale, scaleOf } from './curveScale.ts'
import { PayoutTooltip } from './PayoutTooltip.tsx'

export interface CurveSeries {
  id: string
  name: string
  color: string
}

interface PayoutCurveProps {
  curve: ReturnType<typeof preparePayoutCurve>
  breakpoints: WaterfallBreakpoint[]
  series: CurveSeries[]
  range: [number, number]
  /** Prices are picked in steps of this size. */
  step: number
  exitValue: number
  compareExit?: number
  formatMoney: (amount: number) => string
  shortenMoney: (amount: number) => string
  onPick: (exitValue: number) => void
}

const height = 176
/** Room for the axes. The slider below begins and ends where the curve does. */
export const curveInset = { left: 64, right: 32 }
const top = 8
const bottom = height - 22

/** What each class is paid over the range of prices; a dot marks where a class changes its course. */
export function PayoutCurve(props: PayoutCurveProps) {
  const { curve, breakpoints, series, range, step, formatMoney, shortenMoney, onPick } = props
  const [frame, setFrame] = useState<HTMLDivElement | null>(null)
  const [pointed, setPointed] = useState<number>()
  const width = useWidth(frame)
  const [from, to] = range

  const drawing = useMemo(() => {
    const points = curve.pointsBetween(from, to)
    const most = Math.max(1, ...points.flatMap(({ totals }) => Object.values(totals)))
    return {
      points,
      x: scaleOf([from, to], [curveInset.left, Math.max(width, 200) - curveInset.right], 8),
      y: scaleOf([0, most], [bottom, top], 4),
    }
  }, [curve, from, to, width])
  const { x } = drawing

  const valueAt = (event: PointerEvent<HTMLDivElement>) => {
    const value = x.valueAt(event.clientX - event.currentTarget.getBoundingClientRect().left)
    return clamp(Math.round(value / step) * step, from, to)
  }
  // Near a dot, people mean the dot.
  const nearest = breakpoints.find(
    ({ exitValue }) => pointed !== undefined && Math.abs(x.at(exitValue) - x.at(pointed)) < 5,
  )
  const shown = nearest?.exitValue ?? pointed
  const isRight = shown !== undefined && x.at(shown) > width / 2

  return (
    <div
      ref={setFrame}
      className="relative cursor-crosshair"
      style={{ height }}
      onPointerMove={(event) => setPointed(valueAt(event))}
      onPointerLeave={() => setPointed(undefined)}
      onPointerDown={(event) => onPick(nearest?.exitValue ?? valueAt(event))}
    >
      {width > 0 && (
        <svg aria-hidden width={width} height={height} className="absolute inset-0 block">
          <CurveLines
            {...drawing}
            curve={curve}
            breakpoints={breakpoints}
            series={series}
            shortenMoney={shortenMoney}
          />
          <Marker x={x} value={pointed === undefined ? undefined : shown} className="opacity-40" />
          <Marker x={x} value={props.compareExit} className="[stroke-dasharray:4_3]" />
          <Marker x={x} value={props.exitValue} className="stroke-primary" />
        </svg>
      )}
      {shown !== undefined && (
        <div
          className="pointer-events-none absolute top-2 z-10 flex max-w-72 flex-col gap-1"
          style={isRight ? { right: width - x.at(shown) + 10 } : { left: x.at(shown) + 10 }}
        >
          <PayoutTooltip
            active
            label={formatMoney(shown)}
            formatMoney={formatMoney}
            payload={series.map(({ id, name, color }) => ({
              key: name,
              color,
              value: curve.pointAt(shown).totals[id],
            }))}
          />
          {nearest && (
            <p className="rounded-md border bg-popover px-2.5 py-1.5 text-xs shadow-popover">
              {nearest.description}
            </p>
          )}
        </div>
      )}
    </div>
  )
}

function Marker({ x, value, className }: { x: Scale; value?: number; className?: string }) {
  if (value === undefined) return null
  const at = x.at(value)
  return (
    <line x1={at} x2={at} y1={top} y2={bottom} className={cn('stroke-foreground', className)} />
  )
}

interface CurveLinesProps
  extends Pick<PayoutCurveProps, 'curve' | 'breakpoints' | 'series' | 'shortenMoney'> {
  points: CurvePoint[]
  x: Scale
  y: Scale
}

/** Stays as it is while the price moves. */
const CurveLines = memo(function CurveLines({
  curve,
  breakpoints,
  series,
  points,
  x,
  y,
  shortenMoney,
}: CurveLinesProps) {
  const [first, last] = [x.at(points[0]?.exitValue ?? 0), x.at(points.at(-1)?.exitValue ?? 0)]
  const mark = (value: number) => (value === 0 ? '0' : withoutEmptyDecimals(shortenMoney(value)))
  const inRange = breakpoints.filter(({ exitValue }) => {
    const at = x.at(exitValue)
    return at >= first && at <= last
  })
  return (
    <g className="fill-muted-foreground text-2xs tabular-nums">
      {y.ticks.map((value) => (
        <g key={value}>
          <line x1={first} x2={last} y1={y.at(value)} y2={y.at(value)} className="stroke-border" />
          <text x={first - 8} y={y.at(value)} textAnchor="end" dominantBaseline="middle">
            {mark(value)}
          </text>
        </g>
      ))}
      {x.ticks.map((value) => (
        <text key={value} x={x.at(value)} y={height - 6} textAnchor="middle">
          {mark(value)}
        </text>
      ))}
      {series.map(({ id, color }) => (
        <polyline
          key={id}
          fill="none"
          stroke={color}
          strokeWidth={2}
          strokeLinejoin="round"
          points={points
            .map(({ exitValue, totals }) => `${x.at(exitValue)},${y.at(totals[id] ?? 0)}`)
            .join(' ')}
        />
      ))}
      {inRange.map(({ exitValue, classId, event }) => (
        <circle
          key={classId + event + exitValue}
          cx={x.at(exitValue)}
          cy={y.at(curve.pointAt(exitValue).totals[classId] ?? 0)}
          r={3.5}
          stroke={series.find(({ id }) => id === classId)?.color}
          strokeWidth={2}
          className="fill-card"
        />
      ))}
    </g>
  )
})
