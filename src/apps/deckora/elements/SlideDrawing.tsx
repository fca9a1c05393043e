/*
 * Puts a whole slide together at its full size, and offers a frame that shrinks such a slide to
 * the width at hand. SlideDrawing lays the ground first, then the placed elements in their stored
 * order, then all connectors in one layer on top. How an element is drawn can be replaced through
 * the draw prop, while placing stays here. ScaledSlide knows nothing of slides but their size, so
 * it can hold any children laid out in slide units.
 */
import { type CSSProperties, memo, type ReactNode, useState } from 'react'
import { Picture } from '#core/stage/picture/Picture.tsx'
import { useWidth } from '#core/ui/useWidth.ts'
import { plainStyle } from '../model/plainStyle.ts'
import { type SlideBackground, type SlideElement, slideHeight, slideWidth } from '../model/slide.ts'
import { ConnectorDrawings } from './connectors.tsx'
import { ElementDrawing, PlacedElement } from './ElementDrawing.tsx'
import './deckora.css'

export interface DrawnSlide {
  elements: readonly SlideElement[]
  background: SlideBackground | null
}

/**
 * White is the colour for no background, for a value that plainStyle turns into nothing, and for
 * an image, where it lies behind the picture until that covers it.
 */
export const groundStyle = (background: SlideBackground | null): CSSProperties => ({
  background:
    (background && background.type !== 'image' && plainStyle(background.value)) || '#FFFFFF',
})

/** What lies below a slide's elements: a colour, a gradient or a picture. */
export function SlideGround({ background }: { background: SlideBackground | null }) {
  return (
    <div className="absolute inset-0 overflow-hidden" style={groundStyle(background)}>
      {background?.type === 'image' && (
        <Picture src={background.value} className="absolute inset-0 size-full object-cover" />
      )}
    </div>
  )
}

/** A slide as large as it is: for halls, pictures, files and whoever has its link. */
export const SlideDrawing = memo(function SlideDrawing({
  slide,
  draw = (element) => <ElementDrawing element={element} />,
}: {
  slide: DrawnSlide
  draw?: (element: SlideElement) => ReactNode
}) {
  return (
    <div
      className="slide relative overflow-hidden"
      style={{ width: slideWidth, height: slideHeight }}
    >
      <SlideGround background={slide.background} />
      {slide.elements.map((element) =>
        element.type === 'connector' ? null : (
          <PlacedElement key={element.id} element={element}>
            {draw(element)}
          </PlacedElement>
        ),
      )}
      <ConnectorDrawings elements={slide.elements} />
    </div>
  )
})

/** Something as large as a slide, made to fit the width that there is. */
export function ScaledSlide({
  children,
  className = '',
}: {
  children: ReactNode
  className?: string
}) {
  // The element is kept in state rather than in a ref object, so that its mounting causes a render
  // in which useWidth receives it.
  const [box, setBox] = useState<HTMLElement | null>(null)
  // A box 480 wide and a slide 1920 wide give 0.25. A width of zero gives 0, for which the style
  // below puts 0.001 instead.
  const scale = useWidth(box) / slideWidth
  return (
    <span
      aria-hidden
      ref={setBox}
      className={`relative block aspect-video overflow-hidden ${className}`}
    >
      <span
        className="pointer-events-none absolute top-0 left-0 block origin-top-left"
        style={{ width: slideWidth, height: slideHeight, scale: scale || 0.001 }}
      >
        {children}
      </span>
    </span>
  )
}
