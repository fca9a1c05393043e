/*
 * Draws board elements onto a canvas, cheaply enough for thousands at once. paintElement takes the
 * look, sets the opacity and picks a painter by type; the painters share helpers for grounds,
 * wrapped text and theme colours. Paths and wrapped lines are cached per element object, so an
 * element has to be replaced, not altered, when its size, style or text changes. The zoom scales
 * nothing by itself: it decides which details are too small to draw and how large frame titles
 * are, so place and scale must already be set on the pen.
 */
import { readFilled, readText } from '#lib/read.ts'
import type { BoardElement } from '../records/elements.ts'
import { cssColor } from './colors.ts'
import { kinds, widgetTypes } from './kinds.ts'
import { arrowHead, headSize, linePath, pointsOf } from './LineElement.tsx'
import { type Look, lookOf } from './look.ts'
import { isShape, shapeParts, textInset } from './shapeParts.ts'

/**
 * Holds only colours that name a CSS variable, and only for the theme in the variable below.
 */
const resolved = new Map<string, string>()
let theme = ''

/** A colour as a canvas takes it, which knows no theme. */
export function paintColor(color: string): string {
  // The theme is read from the root element's class on each call. When it changes, every stored
  // colour is dropped, since the same variable may now stand for another colour.
  const { className } = document.documentElement
  if (className !== theme) {
    theme = className
    resolved.clear()
  }
  if (!color.includes('var(')) return color
  const known = resolved.get(color)
  if (known) return known
  // The browser works out a variable only for an element that is in the document, so a short-lived
  // one is added and read before it is removed. This makes the browser compute styles, which is
  // why the answer is kept.
  const probe = document.body.appendChild(document.createElement('i'))
  probe.style.color = color
  const found = getComputedStyle(probe).color
  probe.remove()
  resolved.set(color, found)
  return found
}

/**
 * Path2D objects are costly to build from text, so they outlive a single painting. They are in the
 * element's own units and thus hold for any zoom.
 */
const shapes = new WeakMap<BoardElement, { path: Path2D; isFilled?: boolean; width: number }[]>()
const texts = new WeakMap<BoardElement, string[]>()

function partsOf(element: BoardElement, look: Look) {
  const known = shapes.get(element)
  if (known) return known
  const parts = shapeParts(element.type, element, look).map(({ d, ...part }) => ({
    ...part,
    path: new Path2D(d),
  }))
  shapes.set(element, parts)
  return parts
}

/** Where a line may end: after a space, and between the signs of languages that have none. */
const breaks = /(?<=\s)|(?<=[\u2e80-\u9fff\uac00-\ud7af\uff00-\uffef])(?![、。，．・！？）」』\s])/u

/**
 * Fills each line with as many words as fit. The pen's font must be set before the call, because
 * measuring uses it. The cache looks at neither text nor width, which is sound only while both
 * follow from the element. Only the first 600 characters are laid out.
 */
function linesOf(
  pen: CanvasRenderingContext2D,
  element: BoardElement,
  text: string,
  width: number,
) {
  const known = texts.get(element)
  if (known) return known
  const lines: string[] = []
  for (const paragraph of text.slice(0, 600).split('\n')) {
    let line = ''
    for (const word of paragraph.split(breaks)) {
      // A word wider than the room stays whole on a line of its own; without the check for an
      // empty line, a blank one would be pushed before it.
      if (line && pen.measureText(line + word).width > width) {
        lines.push(line)
        line = word
      } else line += word
    }
    // Also runs for an empty paragraph, so blank lines in the text keep their height.
    lines.push(line)
  }
  texts.set(element, lines)
  return lines
}

/** What is smaller than this on screen is no letter any more. */
const leastLetters = 3

interface TextPlace {
  text: string
  inset: { top: number; right: number; bottom: number; left: number }
  look: Look
  zoom: number
}

function paintText(
  pen: CanvasRenderingContext2D,
  element: BoardElement,
  { text, inset, look, zoom }: TextPlace,
) {
  // Leaves before any measuring, the slow part: letters of size 14 at zoom 0.2 would be 2.8 pixels
  // high and are skipped.
  if (!text || look.fontSize * zoom < leastLetters) return
  const { width, height } = element
  const high = look.fontSize * 1.35
  pen.font = `${look.isItalic ? 'italic ' : ''}${look.isBold ? 700 : 400} ${look.fontSize}px ${look.fontFamily}`
  pen.fillStyle = paintColor(look.fontColor)
  pen.textAlign = look.textAlign
  pen.textBaseline = 'middle'
  const room = {
    width: width - inset.left - inset.right,
    height: height - inset.top - inset.bottom,
  }
  const lines = linesOf(pen, element, text, room.width)
  // The canvas takes x as the left end, the right end or the middle of a line, depending on
  // textAlign, so the two must agree.
  const x =
    look.textAlign === 'left'
      ? inset.left
      : look.textAlign === 'right'
        ? width - inset.right
        : inset.left + room.width / 2
  // Never below 0, so text that is too long starts at the top inset instead of above the element.
  // With 76 of room and two lines of 18.9, 38.2 is free, and centred text moves down by 19.1.
  const free = Math.max(0, room.height - lines.length * high)
  const top =
    inset.top +
    (look.verticalAlign === 'top' ? 0 : look.verticalAlign === 'bottom' ? free : free / 2)
  for (const [i, line] of lines.entries()) {
    const y = top + (i + 0.5) * high
    // Lines are placed by their middle, so the last one drawn may still hang over the lower edge
    // by up to half its height.
    if (y > height) break
    pen.fillText(line.trimEnd(), x, y)
  }
}

/** Pictures that are there already; asking for one has it brought. */
export type PictureSource = (stored: string) => CanvasImageSource | undefined

interface Painted {
  element: BoardElement
  look: Look
  zoom: number
  pictureOf: PictureSource
}
type Painter = (pen: CanvasRenderingContext2D, painted: Painted) => void

const paintLine: Painter = (pen, { element, look, zoom }) => {
  const points = pointsOf(element)
  pen.strokeStyle = paintColor(look.stroke)
  pen.lineWidth = look.strokeWidth
  pen.lineCap = 'round'
  pen.stroke(new Path2D(linePath(element.type, points)))
  // Only arrows have a head, and one under 2 pixels on screen is left out.
  if (element.type !== 'arrow' || headSize(look) * zoom < 2) return
  pen.fillStyle = pen.strokeStyle
  pen.beginPath()
  for (const [x, y] of arrowHead(points, headSize(look))) pen.lineTo(x, y)
  pen.fill()
}

const paintSticker: Painter = (pen, { element: { width, height, content } }) => {
  pen.font = `${Math.min(width, height) * 0.82}px sans-serif`
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.fillText(readText(content.emoji, '⭐'), width / 2, height / 2)
}

const paintPicture: Painter = (pen, { element: { width, height, content }, pictureOf }) => {
  const picture = pictureOf(readFilled(content.src) ?? '')
  pen.fillStyle = paintColor('var(--muted)')
  if (picture) pen.drawImage(picture, 0, 0, width, height)
  else pen.fillRect(0, 0, width, height)
}

const paintShape: Painter = (pen, { element, look, zoom }) => {
  const fill = look.fillType === 'solid' ? look.fill : look.gradientFrom
  for (const { path, isFilled, width: line } of partsOf(element, look)) {
    if (isFilled && fill !== 'transparent') {
      pen.fillStyle = paintColor(fill)
      // A pattern is not drawn as such but hinted at by a fainter fill: opacity 0.5 gives 0.2. The
      // full opacity must come back before the outline and the text are drawn.
      if (look.fillPattern !== 'solid') pen.globalAlpha = look.opacity * 0.4
      pen.fill(path)
      pen.globalAlpha = look.opacity
    }
    // Skips outlines too thin to see, such as a width of 2 at zoom 0.05, and parts that have no
    // outline at all.
    if (line && line * zoom > 0.15) {
      pen.strokeStyle = paintColor(look.stroke)
      pen.lineWidth = line
      pen.stroke(path)
    }
  }
  const text = readText(element.content.text, '')
  paintText(pen, element, { text, inset: textInset(element.type, element), look, zoom })
}

function paintGround(
  pen: CanvasRenderingContext2D,
  { width, height }: BoardElement,
  color: string,
  radius: number,
  zoom: number,
) {
  if (color === 'transparent') return
  pen.fillStyle = paintColor(color)
  pen.beginPath()
  // Below 24 pixels on screen round corners hardly show, so the simpler rectangle does.
  if (width * zoom < 24) pen.rect(0, 0, width, height)
  else pen.roundRect(0, 0, width, height, radius)
  pen.fill()
}

const paintNote: Painter = (pen, { element, look, zoom }) => {
  paintGround(pen, element, look.fill, 4, zoom)
  const room = element.type === 'text' ? 4 : 12
  const inset = { top: room, right: room, bottom: room, left: room }
  paintText(pen, element, { text: readText(element.content.text, ''), inset, look, zoom })
}

/** How high the letters of a frame's title are at least on screen, so that sections are found from afar. */
const leastTitle = 12

function paintTitle(
  pen: CanvasRenderingContext2D,
  title: string,
  { width, look, zoom }: { width: number; look: Look; zoom: number },
) {
  if (width * zoom < 4 * leastTitle) return
  // In board units, so it grows as the zoom shrinks: at zoom 0.1 it is 120, which is 12 pixels on
  // screen, and at zoom 2 it stays 14.
  const size = Math.max(14, leastTitle / zoom)
  pen.font = `500 ${size}px ${look.fontFamily}`
  pen.fillStyle = paintColor('var(--muted-foreground)')
  pen.textAlign = 'left'
  pen.textBaseline = 'bottom'
  let text = title
  for (let length = title.length; length > 0 && pen.measureText(text).width > width; ) {
    // Guesses the new length from how far the text is too wide: 40 letters measuring 600 for a
    // width of 300 are cut to 20. Taking off at least one letter each time makes sure that the
    // loop ends.
    length = Math.min(length - 1, Math.floor((length * width) / pen.measureText(text).width))
    text = `${title.slice(0, length).trimEnd()}…`
  }
  // The negative offset puts the title above the frame's upper edge, outside its box.
  pen.fillText(text, 0, -size * 0.25)
}

/** Widgets and whatever else stands on a card: from afar, its name is enough. */
const paintCard: Painter = (pen, { element, look, zoom }) => {
  const { type, width, height, style, content } = element
  paintGround(pen, element, cssColor(style.fill, 'var(--card)'), 8, zoom)
  if (zoom > 0.08) {
    pen.strokeStyle = paintColor(cssColor(style.stroke, 'var(--border)'))
    pen.lineWidth = 1
    pen.strokeRect(0, 0, width, height)
  }
  const texts = [content.title, content.text, content.markdown, content.code]
  // The first filled field wins, in the order above; an element with none of them shows the label
  // of its kind.
  const text = texts.map(readFilled).find(Boolean) ?? kinds.get(type)?.label ?? ''
  if (type === 'frame') {
    paintTitle(pen, text, { width, look, zoom })
    return
  }
  const isWidget = widgetTypes.has(type)
  const ink = type === 'code' ? '#e2e8f0' : 'var(--foreground)'
  paintText(pen, element, {
    text,
    inset: { top: 10, right: 10, bottom: 10, left: 10 },
    look: { ...look, isBold: isWidget, textAlign: 'left', verticalAlign: 'top', fontColor: ink },
    zoom,
  })
}

/**
 * An entry here goes before the isShape test in paintElement, so a callout is painted as a card
 * whatever that test would say.
 */
const painters: Record<string, Painter> = {
  line: paintLine,
  arrow: paintLine,
  pen: paintLine,
  sticker: paintSticker,
  image: paintPicture,
  sticky: paintNote,
  text: paintNote,
  callout: paintCard,
}

/** An element as part of a picture of thousands, from its top left corner. */
export function paintElement(
  pen: CanvasRenderingContext2D,
  element: BoardElement,
  zoom: number,
  pictureOf: PictureSource,
): void {
  const look = lookOf(element)
  const paint = painters[element.type] ?? (isShape(element.type) ? paintShape : paintCard)
  // Set for each element anew, since the painters do not restore the pen and the last element's
  // opacity would otherwise carry over.
  pen.globalAlpha = look.opacity
  paint(pen, { element, look, zoom, pictureOf })
}
