import type { Guide } from '#lib/shapes/snapping.ts'
import type { StageControl, StageElement } from './stage.ts'
import { useValue } from './value.ts'

/** The lines that show what a moving element is level with, and how far it is from its neighbours. */
export function Guides<E extends StageElement>({ stage }: { stage: StageControl<E> }) {
  const guides = useValue(stage.guides)
  if (!guides.length) return null
  return (
    <>
      <svg
        aria-hidden
        className="alignment-guide pointer-events-none absolute size-px overflow-visible stroke-primary"
      >
        {guides.map((guide, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are nothing but their place
          <GuideLine key={i} {...guide} />
        ))}
      </svg>
      {guides.map(
        ({ distance }, i) =>
          distance && (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: they are nothing but their place
              key={i}
              className="absolute rounded bg-primary px-1 text-2xs text-primary-foreground tabular-nums"
              style={{
                left: distance.labelX,
                top: distance.labelY,
                translate: '-50% -50%',
                scale: 'calc(var(--px) / 1px)',
              }}
            >
              {distance.value}
            </span>
          ),
      )}
    </>
  )
}

function GuideLine({ type, position, from, to, distance }: Guide) {
  const isUpright = type === 'vertical'
  const [x1, y1, x2, y2] = isUpright
    ? [position, from, position, to]
    : [from, position, to, position]
  return (
    <line
      {...{ x1, y1, x2, y2 }}
      vectorEffect="non-scaling-stroke"
      strokeDasharray={distance ? undefined : '4 3'}
      opacity={distance ? 0.5 : 0.7}
    />
  )
}
