/*
 * Draws slides and their elements as plain markup for miniatures, without any way to edit them.
 * StaticSlideElement places a box by the element's own figures and fills it from kinds; a type
 * without an entry there gets a coloured box with its name. Groups come back to StaticSlideElement
 * for their children. StaticSlide stacks ground, elements and connectors in that order. Positions
 * and sizes stay in slide units, and nothing here scales them, so whoever mounts it has to.
 */
import { memo, type ReactNode } from 'react'
import { fontFamily } from '#core/fonts/fonts.ts'
import { Picture } from '#core/stage/picture/Picture.tsx'
import { readList, readNumber, readText } from '#lib/read.ts'
import { colorOf, firstColor, plainStyle } from '../model/plainStyle.ts'
import { shapePath } from '../model/shapes.ts'
import type { SlideElement } from '../model/slide.ts'
import { ConnectorDrawings } from './connectors.tsx'
import { type DrawnSlide, SlideGround } from './SlideDrawing.tsx'
import { fontOf } from './textStyle.ts'

/**
 * Grounds for the boxes that stand in for types without a drawing in kinds; types not named here
 * get the muted colour.
 */
const grounds: Record<string, string> = {
  chart: 'color-mix(in oklab, var(--primary) 15%, transparent)',
  code: 'hsl(220 13% 18%)',
  icon: 'color-mix(in oklab, var(--primary) 10%, transparent)',
}

function Shape({ element }: { element: SlideElement }) {
  const { style, content } = element
  const path = shapePath(element)
  const fill = colorOf(style.fill, '#3B82F6')
  // The stroke falls back to none, but it counts only together with a border width above zero.
  const stroke = colorOf(style.borderColor, 'none')
  const width = readNumber(style.borderWidth, 0)
  // The path is written for a box of 100 by 100 and stretched to the element, while the
  // non-scaling stroke keeps an even width. An SVG fill cannot take a CSS gradient, so the fill
  // passes through firstColor here, whereas the span further down gives it whole to background.
  if (path) {
    return (
      <svg
        aria-hidden
        viewBox="0 0 100 100"
        preserveAspectRatio="none"
        className="absolute inset-0 size-full overflow-visible"
      >
        <path
          d={path}
          fill={firstColor(fill)}
          stroke={width > 0 ? stroke : undefined}
          strokeWidth={width > 0 ? width : undefined}
          vectorEffect="non-scaling-stroke"
        />
      </svg>
    )
  }
  return (
    <span
      className="absolute inset-0"
      style={{
        background: fill,
        borderRadius: content.shapeType === 'circle' ? '50%' : readNumber(style.borderRadius, 0),
        border: width ? `${width}px solid ${stroke}` : undefined,
      }}
    />
  )
}

/**
 * One drawing for each type that is worth showing in miniature. The entry for groups refers to
 * StaticSlideElement further down, which works because function declarations are hoisted and the
 * entry runs only while rendering.
 */
const kinds: Record<string, (element: SlideElement) => ReactNode> = {
  // Only content.text is shown, so marks held in content.html do not appear. Text with a gradient
  // fill is drawn in a flat grey instead.
  text: ({ content, style }) => (
    <span
      className="block size-full whitespace-pre-wrap break-words"
      style={{
        fontSize: readNumber(style.fontSize, 24),
        fontWeight: readText(style.fontWeight, 'normal'),
        fontStyle: readText(style.fontStyle, 'normal'),
        textAlign: readText(style.textAlign, 'left') as 'left',
        color: style.fillMode === 'gradient' ? '#666' : colorOf(style.color, '#0F172A'),
        fontFamily: fontFamily(fontOf(style)),
        lineHeight: readNumber(style.lineHeight, 1.3),
        padding: readNumber(style.padding, 0) || undefined,
        background: plainStyle(style.backgroundColor),
        alignContent: { middle: 'center', center: 'center', bottom: 'end' }[
          readText(style.verticalAlign, 'top')
        ],
      }}
    >
      {readText(content.text, '')}
    </span>
  ),
  shape: (element) => <Shape element={element} />,
  image: ({ content, style }) => (
    <Picture
      src={readText(content.src, '')}
      className="size-full object-cover"
      style={{ borderRadius: readNumber(style.borderRadius, 0) }}
    />
  ),
  // The children are placed inside the group's own box, so their x and y count from its corner,
  // and its hidden overflow clips what reaches beyond.
  group: ({ content }) =>
    readList(content.children).map((child) => (
      <StaticSlideElement key={(child as SlideElement).id} element={child as SlideElement} />
    )),
}

/** An element in miniature: quick to draw by the hundred, and nothing to press. */
export function StaticSlideElement({ element }: { element: SlideElement }) {
  const { type, x, y, width, height, rotation, style } = element
  // A connector's way depends on the two elements it joins, which are not known here.
  // ConnectorDrawings draws it with the whole list at hand.
  if (type === 'connector') return null
  const draw = kinds[type]
  // The name in a box without a drawing is sized by its letters: chart in a width of 300 gets 300
  // / 5 = 60, and 90 is the most. The hidden overflow cuts off whatever is still too wide.
  return (
    <span
      className="pointer-events-none absolute block overflow-hidden"
      style={{
        left: x,
        top: y,
        width,
        height,
        rotate: rotation ? `${rotation}deg` : undefined,
        opacity: readNumber(style.opacity, 1),
        borderRadius: readNumber(style.borderRadius, 0) || undefined,
        boxShadow: plainStyle(style.boxShadow),
      }}
    >
      {draw ? (
        draw(element)
      ) : (
        <span
          className="grid size-full place-items-center text-muted-foreground uppercase"
          style={{
            background: grounds[type] ?? 'var(--muted)',
            fontSize: Math.min(90, width / type.length),
            letterSpacing: 1,
          }}
        >
          {type}
        </span>
      )}
    </span>
  )
}

/** A slide in miniature, in the size that it has elsewhere. */
export const StaticSlide = memo(function StaticSlide({ slide }: { slide: DrawnSlide }) {
  // This span takes the size of its nearest positioned ancestor, which therefore has to be as
  // large as a slide for the positions to fit.
  return (
    <span className="slide absolute inset-0 block">
      <SlideGround background={slide.background} />
      {slide.elements.map((element) => (
        <StaticSlideElement key={element.id} element={element} />
      ))}
      <ConnectorDrawings elements={slide.elements} />
    </span>
  )
})
