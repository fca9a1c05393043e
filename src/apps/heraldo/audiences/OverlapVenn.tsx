/*
 * Draws the overlap of two audiences as a small diagram with a caption and a coloured badge. Both
 * take their numbers from a pair that was worked out beforehand. The badge turns to a warning
 * above 20 and to the destructive tone above 50, so exactly 50 is still a warning.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import type { audienceOverlap } from './overlap.ts'

type Pair = ReturnType<typeof audienceOverlap>[number]

/** How much two lists are one: of all who are in either. */
export const OverlapBadge = ({ jaccard }: Pick<Pair, 'jaccard'>) => (
  <Badge tone={jaccard > 50 ? 'destructive' : jaccard > 20 ? 'warning' : 'success'}>
    {jaccard}% overlap
  </Badge>
)

/**
 * Cuts names to 12 characters to fit a circle: "Newsletter readers" becomes "Newsletter r". The
 * caption has them in full.
 */
const short = (name: string) => name.slice(0, 12)

/** Two lists as circles, with those who stand in both between them. */
export function OverlapVenn({ pair }: { pair: Pair }) {
  const { a, b, countA, countB, overlap } = pair
  // The circles have fixed places and sizes, whatever the counts. With centres at 70 and 130 and a
  // radius of 38 they share the strip from 92 to 108, where the overlap is written at 100. These
  // two texts sit to its left and right.
  const texts = [
    { x: 55, count: countA, name: short(a) },
    { x: 145, count: countB, name: short(b) },
  ]
  return (
    <figure className="flex items-center gap-4">
      <svg viewBox="0 0 200 100" className="w-48 shrink-0" aria-hidden>
        {['var(--primary)', 'var(--chart-4)'].map((color, i) => (
          <circle
            key={color}
            cx={70 + i * 60}
            cy={50}
            r={38}
            fill={color}
            fillOpacity={0.2}
            stroke={color}
            strokeOpacity={0.6}
            strokeWidth={1.5}
          />
        ))}
        <g textAnchor="middle" className="fill-foreground text-[9px]">
          {texts.map(({ x, count, name }) => (
            <text key={x} x={x} y={48}>
              {writeFigure(count)}
              <tspan x={x} dy={10} className="fill-muted-foreground text-[7px]">
                {name}
              </tspan>
            </text>
          ))}
          <text x={100} y={51} className="font-semibold text-[10px]">
            {writeFigure(overlap)}
          </text>
        </g>
      </svg>
      <figcaption>
        <p className="font-medium">
          {a} and {b}
        </p>
        <p className="mb-1 text-muted-foreground">{counted(overlap, 'reader')} stand in both.</p>
        <OverlapBadge jaccard={pair.jaccard} />
      </figcaption>
    </figure>
  )
}
