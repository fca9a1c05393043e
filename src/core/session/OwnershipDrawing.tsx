import { sum } from '#lib/number.ts'

/** Rings of one company, round by round: the founders' arc gets shorter, the whole stays whole. */
const rings = [
  { radius: 74, arcs: [62, 38] },
  { radius: 112, arcs: [49, 27, 24] },
  { radius: 150, arcs: [38, 21, 26, 15] },
  { radius: 188, arcs: [29, 17, 20, 22, 12] },
]
const strengths = ['opacity-80', 'opacity-50', 'opacity-30', 'opacity-20', 'opacity-10']
const gap = 0.7

export function OwnershipDrawing({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 420 420" aria-hidden className={className}>
      <g transform="rotate(-90 210 210)" fill="none" strokeWidth="11" className="stroke-primary">
        {rings.map(({ radius, arcs }) =>
          arcs.map((share, i) => {
            const start = sum(arcs.slice(0, i))
            return (
              <circle
                key={`${radius}-${start}`}
                cx="210"
                cy="210"
                r={radius}
                pathLength="100"
                strokeDasharray={`${share - gap} ${100 - share + gap}`}
                strokeDashoffset={-start}
                className={strengths[i]}
              />
            )
          }),
        )}
      </g>
    </svg>
  )
}
