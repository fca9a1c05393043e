/*
 * Draws the header row above the segments and lets the user shift the width between the source and
 * target columns by pointer or keyboard. The split is a flex weight owned by the parent: the
 * source gets split, the target 2 - split, so the two add up to 2 and a split of 1 means equal
 * halves. The edge measures the row through a shared ref and sends each new split up through
 * onSplit, from where it returns as a prop.
 */
import { type RefObject, useRef } from 'react'
import { LanguageName } from '../parts/LanguageName.tsx'
import { splitAt, usualSplit } from './columnSplit.ts'

interface ColumnHeadsProps {
  source: string
  target: string
  split: number
  onSplit: (split: number) => void
}

/** The two languages, with the edge between them to pull. */
export function ColumnHeads({ source, target, split, onSplit }: ColumnHeadsProps) {
  const row = useRef<HTMLDivElement>(null)
  return (
    <div
      ref={row}
      className="flex h-7 shrink-0 items-center border-b bg-muted text-muted-foreground text-xs"
    >
      <span className="w-12 shrink-0" />
      <span className="min-w-0 truncate px-2" style={{ flex: `${split} 1 0` }}>
        <LanguageName code={source} />
      </span>
      <Edge row={row} split={split} onSplit={onSplit} />
      <span className="min-w-0 truncate px-2" style={{ flex: `${2 - split} 1 0` }}>
        <LanguageName code={target} />
      </span>
      <span className="w-32 shrink-0 px-2">Status</span>
    </div>
  )
}

interface EdgeProps extends Pick<ColumnHeadsProps, 'split' | 'onSplit'> {
  row: RefObject<HTMLDivElement | null>
}

const Edge = ({ row, split, onSplit }: EdgeProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a rule can't be pulled
  <div
    role="separator"
    tabIndex={0}
    aria-orientation="vertical"
    aria-label="Room for the source"
    aria-valuemin={30}
    aria-valuemax={70}
    aria-valuenow={Math.round(split * 50)}
    onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
    onPointerMove={(event) => {
      // Moves also arrive when the pointer merely hovers, so the capture taken on pointer down
      // serves as the sign of a drag and no extra state is needed. The browser releases it when
      // the pointer goes up. The position is made relative to the row, because clientX counts from
      // the window.
      const box = row.current?.getBoundingClientRect()
      if (box && event.currentTarget.hasPointerCapture(event.pointerId)) {
        onSplit(splitAt(event.clientX - box.left, box.width))
      }
    }}
    onKeyDown={({ key }) => {
      // Other keys find no entry and do nothing. A step of 0.05 is 2.5% of the shared width, and
      // the clamp from 0.6 to 1.4 matches the announced 30 to 70: at 1.38, ArrowRight gives 1.43,
      // which is cut to 1.4 and read out as 70.
      const by = { ArrowLeft: -0.05, ArrowRight: 0.05 }[key]
      if (by) onSplit(Math.min(1.4, Math.max(0.6, split + by)))
    }}
    onDoubleClick={() => onSplit(usualSplit)}
    className="-mx-1 h-full w-2 shrink-0 cursor-col-resize touch-none border-border border-r-2 hover:border-primary focus-visible:border-primary"
  />
)
