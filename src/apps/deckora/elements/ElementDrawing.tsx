/*
 * Turns an element of a slide into what is seen, by looking up its type in `kinds`.
 * `PlacedElement` gives it position, size and rotation, `ElementDrawing` inside adds the frame
 * that all types share and catches errors, and the chosen kind draws the content. A group sends
 * its children through `PlacedElement` again, so they are drawn just like elements of the slide
 * itself. Content and style are loose values, read with a fallback where a kind needs one.
 */
import { Image } from 'lucide-react'
import { type CSSProperties, memo, type ReactNode, Suspense, useContext } from 'react'
import { CollectionIcon } from '#core/icons/CollectionIcon.tsx'
import { Picture } from '#core/stage/picture/Picture.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { readList, readNumber, readText } from '#lib/read.ts'
import { plainStyle } from '../model/plainStyle.ts'
import type { SlideElement } from '../model/slide.ts'
import { CanvasErrorBoundary } from '../parts/CanvasErrorBoundary.tsx'
import { CodeDrawing } from './CodeDrawing.tsx'
import { AudioDrawing, PlayingContext, VideoDrawing } from './MediaDrawing.tsx'
import { ShapeDrawing } from './ShapeDrawing.tsx'
import { TableDrawing } from './TableDrawing.tsx'
import { textStyleFor } from './textStyle.ts'
import { WrittenText } from './WrittenText.tsx'

/**
 * Imported on demand, so that slides without a chart need not load the chart library.
 */
const ChartDrawing = lazyView(() => import('./ChartDrawing.tsx'))

interface DrawingProps {
  element: SlideElement
}

/**
 * What is missing here, 'top' included, falls back to the upper edge where this is read.
 */
const places: Record<string, string> = {
  middle: 'center',
  center: 'center',
  bottom: 'flex-end',
}

/**
 * The outer box is a column, which is why `justifyContent` places the words vertically. The
 * shimmer needs a gradient fill; on plain text the setting has no effect.
 */
function TextDrawing({ element }: DrawingProps) {
  const { style } = element
  return (
    <div
      className="flex size-full flex-col"
      style={{
        justifyContent: places[readText(style.verticalAlign, 'top')] ?? 'flex-start',
        padding: readNumber(style.padding, 0),
        background: plainStyle(style.backgroundColor),
        borderRadius: readNumber(style.borderRadius, 0),
      }}
    >
      <WrittenText
        element={element}
        className={`w-full ${style.fillMode === 'gradient' && style.textShimmerEnabled ? 'deckora-text-shimmer' : ''}`}
        style={textStyleFor(element)}
      />
    </div>
  )
}

/**
 * The span cuts the picture to the rounded corners. `object-cover` fills the box by cropping, so a
 * picture of other proportions is not distorted.
 */
function ImageDrawing({ element: { content, style } }: DrawingProps) {
  return (
    <span
      className="absolute inset-0 block overflow-hidden"
      style={{ borderRadius: readNumber(style.borderRadius, 0) }}
    >
      <Picture
        src={readText(content.src, '')}
        alt={readText(content.alt, '')}
        className="size-full object-cover"
        style={{ filter: plainStyle(style.filter) }}
      />
    </span>
  )
}

/** Where a picture belongs. Whoever listens to a talk sees nothing of it. */
function PlaceholderDrawing({ element: { content } }: DrawingProps) {
  // The context is false while a slide is made and otherwise true or 'hall', both of which hide
  // the placeholder.
  if (useContext(PlayingContext)) return null
  return (
    <span className="flex size-full flex-col items-center justify-center gap-3 border-4 border-slate-400/50 border-dashed bg-slate-400/10 p-4 text-center text-2xl text-slate-500">
      <Image aria-hidden className="size-14 opacity-60" />
      {readText(content.label, '')}
    </span>
  )
}

/**
 * A type without an entry draws nothing, but its frame still stands in its place.
 */
const kinds: Record<string, (props: DrawingProps) => ReactNode> = {
  text: TextDrawing,
  shape: ShapeDrawing,
  image: ImageDrawing,
  table: TableDrawing,
  code: CodeDrawing,
  video: VideoDrawing,
  audio: AudioDrawing,
  icon: ({ element: { content } }) => (
    <CollectionIcon
      name={readText(content.iconName, 'lucide:star')}
      className="size-full"
      style={{ color: plainStyle(content.iconColor) ?? '#3B82F6' }}
    />
  ),
  // The chart works out its axes from numbers, so it gets the size of the box instead of filling
  // it by CSS. Until its code has loaded, an empty span marked `data-waiting` stands there.
  chart: ({ element: { content, style, width, height } }) => (
    <Suspense fallback={<span data-waiting />}>
      <ChartDrawing content={content} style={style} width={width} height={height} />
    </Suspense>
  ),
  placeholder: PlaceholderDrawing,
  // Children are placed from the group's corner, since the group's frame is positioned: a child at
  // x 10 in an unrotated group at x 200 appears at 210. Opacity and rotation of the group apply to
  // them as well.
  group: ({ element: { content } }) =>
    readList(content.children).map((child) => (
      <PlacedElement key={(child as SlideElement).id} element={child as SlideElement} />
    )),
}

/** What every element may have around it. */
export function frameStyle({ type, style }: SlideElement): CSSProperties {
  // A blur given as a number wins over a stored filter: 8 becomes `blur(8px)`, and 0 lets
  // `backdropFilter` through.
  const blur = readNumber(style.backdropBlur, 0)
  // Only 1 is left out of the style; an opacity of 0 is kept and hides the element.
  const opacity = readNumber(style.opacity, 1)
  return {
    opacity: opacity === 1 ? undefined : opacity,
    boxShadow: plainStyle(style.boxShadow),
    borderRadius:
      type === 'shape' && style.borderRadius === undefined
        ? undefined
        : readNumber(style.borderRadius, 0) || undefined,
    backdropFilter: blur ? `blur(${blur}px)` : plainStyle(style.backdropFilter),
  }
}

/** An element in its box, as it is shown everywhere but in miniature. One that can't be drawn leaves the others alone. */
export const ElementDrawing = memo(function ElementDrawing({ element }: DrawingProps) {
  // Because of `memo` an element is drawn again only when it is another object, so a change must
  // replace the element and not write into it.
  const Kind = kinds[element.type]
  return (
    <div className="relative size-full" style={frameStyle(element)}>
      <CanvasErrorBoundary>{Kind && <Kind element={element} />}</CanvasErrorBoundary>
    </div>
  )
})

/** The same at its place on a slide, or in a group. */
export function PlacedElement({ element, children }: DrawingProps & { children?: ReactNode }) {
  // Children, if given, take the place of the usual drawing but keep its box. The rotation is in
  // degrees and turns the box about its centre.
  const { x, y, width, height, rotation } = element
  return (
    <div
      className="absolute"
      style={{ left: x, top: y, width, height, rotate: rotation ? `${rotation}deg` : undefined }}
    >
      {children ?? <ElementDrawing element={element} />}
    </div>
  )
}
