/*
 * Draws slide layouts as small schematic pictures and offers them in two popovers, one that
 * rearranges the current slide and one that adds a slide. Both kinds of preview go through
 * `drawn`, which gives each element of a layout to `Sketch` in order, so later elements lie over
 * earlier ones. The popovers only close themselves and pass the chosen layout to their callback,
 * which does the actual change.
 */
import { LayoutTemplate, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { readText } from '#lib/read.ts'
import { type SlideLayout, slideLayouts, suggestLayouts } from '../model/layouts.ts'
import { type NewElement, slideHeight, slideWidth } from '../model/slide.ts'
import type { Slide } from '../records/slides.ts'

const box = 'relative block aspect-video w-full overflow-hidden rounded border bg-white'
const percent = (part: number, whole: number) => `${(100 * part) / whole}%`
/**
 * Turns slide units into shares of the slide, so a sketch fits a box of any size. An `x` of a
 * quarter of `slideWidth` becomes a `left` of 25%.
 */
const placeOf = ({ x, y, width, height }: NewElement) => ({
  left: percent(x, slideWidth),
  top: percent(y, slideHeight),
  width: percent(width, slideWidth),
  height: percent(height, slideHeight),
})

/**
 * Takes the color from `--primary`, so sketches follow the app's theme. `tint(20)` is one fifth
 * primary and otherwise transparent.
 */
const tint = (share: number) => `color-mix(in oklab, var(--primary) ${share}%, transparent)`

/**
 * Reduces an element to one plain mark chosen by its type. A type that no branch knows draws
 * nothing, so a layout with new kinds of element still renders.
 */
function Sketch({ element, isFull }: { element: NewElement; isFull: boolean }) {
  const place = placeOf(element)
  if (element.type === 'text') {
    // Text becomes a thin bar of at most 8% of the slide's height: a box of 20% is drawn at 8%,
    // while one of 5% keeps its 5%.
    const height = `min(8%, ${place.height})`
    return <span className="absolute rounded-xs bg-slate-300" style={{ ...place, height }} />
  }
  if (element.type === 'shape') {
    const background = readText(element.style.fill, '#3B82F6')
    return <span className="absolute" style={{ ...place, background, opacity: 0.5 }} />
  }
  if (element.type === 'placeholder') {
    return <span className="absolute border border-slate-400 border-dashed" style={place} />
  }
  // Everything below is for the fuller preview only, so a branch added after this line does not
  // show in `LayoutMiniPreview`.
  if (!isFull) return null
  // The bars are a fixed pattern and not the chart's data. Their heights double as React keys, so
  // no two may be equal.
  if (element.type === 'chart') {
    return (
      <span
        className="absolute flex items-end justify-center gap-[3%]"
        style={{ ...place, background: tint(20) }}
      >
        {[40, 65, 80, 55].map((height) => (
          <span key={height} className="w-[8%] bg-primary" style={{ height: `${height}%` }} />
        ))}
      </span>
    )
  }
  if (element.type === 'table') {
    return (
      <span className="absolute border border-slate-300" style={place}>
        <span className="block h-[15%]" style={{ background: tint(30) }} />
      </span>
    )
  }
  if (element.type === 'icon') {
    return <span className="absolute rounded-full" style={{ ...place, background: tint(25) }} />
  }
  return null
}

const drawn = (layout: SlideLayout, isFull: boolean) => (
  <span className={box}>
    {layout.elements.map((element, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a layout's elements have an order and no names
      <Sketch key={i} element={element} isFull={isFull} />
    ))}
  </span>
)

export const LayoutMiniPreview = ({ layout }: { layout: SlideLayout }) => drawn(layout, false)
export const LayoutPreview = ({ layout }: { layout: SlideLayout }) => drawn(layout, true)

/** Gives the slide in front another arrangement. */
export function LayoutPicker({ onApplyLayout }: { onApplyLayout: (layout: SlideLayout) => void }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      title="Slide Layouts"
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" title="Layout">
          <LayoutTemplate aria-hidden /> <span className="max-xl:sr-only">Layout</span>
        </Button>
      }
    >
      <div className="grid max-h-96 grid-cols-2 gap-2 overflow-y-auto">
        {slideLayouts.map((layout) => (
          <button
            key={layout.id}
            type="button"
            className="rounded-md p-1 text-left text-xs hover:bg-accent"
            onClick={() => {
              setOpen(false)
              onApplyLayout(layout)
            }}
          >
            <LayoutMiniPreview layout={layout} />
            <span className="mt-1 block truncate">{layout.name}</span>
          </button>
        ))}
      </div>
    </Popover>
  )
}

interface LayoutSuggestionPopoverProps {
  slides: readonly Slide[]
  onAddSlideWithLayout: (layout: SlideLayout) => void
}

/** Adds a slide: three layouts that the deck could use, and all others. */
export function LayoutSuggestionPopover(props: LayoutSuggestionPopoverProps) {
  const { slides, onAddSlideWithLayout } = props
  // Besides showing the popover, this keeps `suggestLayouts` from going through the slides on each
  // render while the popover is closed.
  const [isOpen, setOpen] = useState(false)
  // Serves both grids: a `reason` adds the tooltip and the ring that mark a suggestion. A layout
  // may stand in both grids at once, since its id has to be unique as a key only within one list.
  const option = (layout: SlideLayout, reason?: string) => (
    <button
      key={layout.id}
      type="button"
      title={reason}
      className="rounded-md p-0.5 text-left text-2xs hover:bg-accent"
      onClick={() => {
        setOpen(false)
        onAddSlideWithLayout(layout)
      }}
    >
      <span className={reason ? 'block rounded ring-1 ring-primary' : 'block'}>
        <LayoutPreview layout={layout} />
      </span>
      <span className="mt-1 block truncate">{layout.name}</span>
    </button>
  )
  const heading = (text: string) => <h3 className="mb-1.5 text-muted-foreground text-xs">{text}</h3>
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      side="right"
      className="w-72"
      trigger={<IconButton icon={Plus} size="icon-sm" label="Add slide" />}
    >
      {heading('Suggested')}
      <div className="mb-3 grid grid-cols-3 gap-1.5">
        {isOpen && suggestLayouts(slides).map(({ layout, reason }) => option(layout, reason))}
      </div>
      {heading('All Layouts')}
      <div className="grid max-h-48 grid-cols-3 gap-1.5 overflow-y-auto">
        {slideLayouts.map((layout) => option(layout))}
      </div>
    </Popover>
  )
}
