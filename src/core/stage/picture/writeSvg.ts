/*
 * Walks a copied part of the page and writes what it finds as one SVG string. Turns are undone
 * first, so that boxes can be measured upright; then writeNode goes down the tree and hands boxes,
 * texts, pictures, list signs and drawings to their own writers. These share a Writer, which
 * gathers definitions, letters by font and pictures still being read. Fonts are asked for only
 * after the walk, when all letters are known, and the picture data takes the place of its
 * placeholders last. Boxes are measured in the viewport and written relative to the root's top
 * left corner.
 */
import type { Box } from '#lib/shapes/box.ts'
import { fontFaces } from './fontFaces.ts'
import { pictureData } from './pictureData.ts'
import { plainColor } from './plainColor.ts'
import { textLines } from './textLines.ts'

/** A text as it may stand in an SVG, between tags and in double quotes. */
export const escapeSvgText = (text: string): string =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

const round = (value: number) => Math.round(value * 100) / 100
/**
 * An undefined or empty value leaves its attribute out, which callers use for defaults; zero is
 * written. Only numbers are rounded, so a string such as a matrix keeps its digits.
 */
const attributes = (values: Record<string, string | number | undefined>) =>
  Object.entries(values)
    .map(([name, value]) =>
      value === undefined || value === ''
        ? ''
        : ` ${name}="${escapeSvgText(String(typeof value === 'number' ? round(value) : value))}"`,
    )
    .join('')
/**
 * Content goes in as it is, since it is mostly markup already. Text has to be escaped by the
 * caller.
 */
const tag = (name: string, values: Record<string, string | number | undefined>, content = '') =>
  content ? `<${name}${attributes(values)}>${content}</${name}>` : `<${name}${attributes(values)}/>`

/** What may not be in an SVG as XML has it. */
const unwritable = /[^\t\n\r\u{20}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

interface Writer {
  /**
   * Where the root's top left corner lies in the viewport. It is taken from each measured position
   * before that is written.
   */
  origin: { x: number; y: number }
  turned: ReadonlyMap<Element, DOMMatrix>
  defs: string[]
  /** The letters that are written in each font, or in those that follow it. */
  fonts: Map<string, Set<number>>
  /**
   * All of these must be settled before data is read, as each one fills in its own entry there.
   */
  pictures: Promise<void>[]
  /** Pictures are read while the rest is written. */
  data: Map<string, string>
  /**
   * Numbers the pictures, clips and drop shadows together, so that no two of their ids are the
   * same within one SVG.
   */
  count: number
}

/**
 * Gives attributes to spread into a tag. A colour that can't be seen gives undefined, which adds
 * nothing when spread and lets callers skip the shape altogether.
 */
const paint = (name: string, computed: string) => {
  const found = plainColor(computed)
  return found
    ? { [name]: found.color, [`${name}-opacity`]: found.opacity === 1 ? undefined : found.opacity }
    : undefined
}

const ascents = new Map<string, number>()
let ruler: CanvasRenderingContext2D | null | undefined

/** How far a font's letters rise above their line. */
function ascentOf({ fontStyle, fontWeight, fontSize, fontFamily }: CSSStyleDeclaration): number {
  const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`
  const known = ascents.get(font)
  if (known !== undefined) return known
  // The one context is shared with cutOff, so the font has to be set before each measurement.
  ruler ??= document.createElement('canvas').getContext('2d')
  if (!ruler) return Number.parseFloat(fontSize) * 0.93
  ruler.font = font
  const ascent = ruler.measureText('x').fontBoundingBoxAscent
  ascents.set(font, ascent)
  return ascent
}

/** As much of a text as has room, with a sign that there is more. */
function cutOff(text: string, room: number, style: CSSStyleDeclaration): string {
  const { fontStyle, fontWeight, fontSize, fontFamily } = style
  ruler ??= document.createElement('canvas').getContext('2d')
  if (!ruler) return text
  ruler.font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`
  let end = text.length
  // Drops one unit at a time from the end until the rest fits together with the ellipsis. With no
  // room at all, the ellipsis alone remains.
  while (end > 0 && ruler.measureText(`${text.slice(0, end)}…`).width > room) end -= 1
  return `${text.slice(0, end)}…`
}

function noteFont({ fonts }: Writer, fontFamily: string, text: string) {
  const letters = fonts.get(fontFamily) ?? new Set()
  // Going through a string with for-of gives whole code points, so a sign outside the basic plane
  // counts as one letter, as the ranges of font pieces expect. The key is the whole family list,
  // because fontFaces looks for a letter in those families in turn.
  for (const letter of text) letters.add(letter.codePointAt(0)!)
  fonts.set(fontFamily, letters)
}

/**
 * A text node holds its letters as they were typed; CSS changes their case only in what is shown,
 * so it has to be done again here.
 */
const inCase = (text: string, transform: string) =>
  transform === 'uppercase'
    ? text.toUpperCase()
    : transform === 'lowercase'
      ? text.toLowerCase()
      : text

/**
 * The last parameter is the right edge, in the viewport, of the nearest room that cuts off what
 * sticks out; it is Infinity where nothing does.
 */
function writeText(writer: Writer, node: Text, style: CSSStyleDeclaration, most: number): string {
  if (!node.data.trim()) return ''
  const ink = paint('fill', style.color)
  if (!ink) return ''
  const isRight = style.direction === 'rtl'
  const isCut = style.textOverflow === 'ellipsis' || node.parentElement?.closest('.truncate')
  return textLines(node)
    .map(({ text, left, right, top }) => {
      // Case is changed before anything is measured or noted, so that both the cut and the list of
      // letters go by what is really written.
      let shown = inCase(text, style.textTransform).replace(unwritable, '').replace(/\n/g, '')
      // One pixel is allowed for fractions in the layout. With an edge at 300, a line from 100 to
      // 300.6 stays whole, while one from 100 to 340 is shortened to a room of 200.
      if (isCut && right > most + 1 && !isRight) shown = cutOff(shown, most - left, style)
      // Comes after the cut, so that the ellipsis is among the letters for which a font is brought
      // along.
      noteFont(writer, style.fontFamily, shown)
      return tag(
        'text',
        {
          x: (isRight ? right : left) - writer.origin.x,
          y: top + ascentOf(style) - writer.origin.y,
          'font-family': style.fontFamily,
          'font-size': Number.parseFloat(style.fontSize),
          'font-weight': style.fontWeight === '400' ? undefined : style.fontWeight,
          'font-style': style.fontStyle === 'normal' ? undefined : style.fontStyle,
          'letter-spacing': style.letterSpacing === 'normal' ? undefined : style.letterSpacing,
          'text-decoration':
            style.textDecorationLine === 'none' ? undefined : style.textDecorationLine,
          // Figures of one width, as columns have them.
          style: /tabular-nums/.test(style.fontVariantNumeric)
            ? 'font-variant-numeric:tabular-nums'
            : undefined,
          direction: isRight ? 'rtl' : undefined,
          'xml:space': 'preserve',
          ...ink,
        },
        escapeSvgText(shown),
      )
    })
    .join('')
}

/**
 * Attributes taken over as they are written in the drawing. Fill and stroke are not among them:
 * they can come from style sheets or from the text colour, so writeDrawing reads them from the
 * computed style.
 */
const copied = [
  'd',
  'x',
  'y',
  'x1',
  'y1',
  'x2',
  'y2',
  'cx',
  'cy',
  'r',
  'rx',
  'ry',
  'width',
  'height',
  'points',
  'transform',
  'viewBox',
  'preserveAspectRatio',
  'id',
  'offset',
  'gradientUnits',
  'gradientTransform',
  'patternUnits',
  'patternTransform',
  'fx',
  'fy',
  'marker-start',
  'marker-end',
  'markerWidth',
  'markerHeight',
  'refX',
  'refY',
  'orient',
  'markerUnits',
  'href',
  'stroke-dasharray',
  'stroke-linecap',
  'stroke-linejoin',
  'fill-rule',
  'clip-path',
  'dx',
  'dy',
]
const painted = /^(path|rect|circle|ellipse|line|polyline|polygon|text|tspan)$/

/** A part of a drawing with the colours that it has on the page. */
function writeDrawing(writer: Writer, node: Element): string {
  const name = node.tagName
  if (name === 'title' || name === 'animate') return ''
  const style = getComputedStyle(node)
  if (style.display === 'none') return ''
  const own: Record<string, string | number | undefined> = {}
  for (const key of copied) own[key] = node.getAttribute(key) ?? undefined
  if (name === 'stop')
    Object.assign(own, paint('stop-color', style.stopColor), {
      'stop-opacity': plainColor(style.stopColor)?.opacity,
    })
  if (painted.test(name)) {
    for (const key of ['fill', 'stroke'] as const) {
      const value = style[key]
      // A computed reference can carry the address of the page before its hash. Only the id is
      // kept, as the gradient or pattern it names is written into the same SVG under its own id.
      if (value.startsWith('url('))
        own[key] = value.replace(/^url\(["']?[^#]*#([^"')]+)["']?\)/, 'url(#$1)')
      else if (value === 'none' || !plainColor(value)) own[key] = 'none'
      else Object.assign(own, paint(key, value))
      const share = Number(key === 'fill' ? style.fillOpacity : style.strokeOpacity)
      // The colour's own opacity and that of the fill or stroke multiply: a colour at 0.5 with a
      // fill opacity of 0.4 is written as 0.2.
      if (share < 1) own[`${key}-opacity`] = share * Number(own[`${key}-opacity`] ?? 1)
    }
    if (own.stroke !== 'none') own['stroke-width'] = Number.parseFloat(style.strokeWidth)
  }
  if (name === 'text' || name === 'tspan') {
    // A text's content includes that of its spans. They note their letters again under their own
    // font, which does no harm in a set.
    noteFont(writer, style.fontFamily, node.textContent ?? '')
    own['font-size'] = Number.parseFloat(style.fontSize)
    own['font-weight'] = style.fontWeight
    own['font-family'] = style.fontFamily
    own['text-anchor'] = style.textAnchor
  }
  if (Number(style.opacity) < 1) own.opacity = Number(style.opacity)
  const content = [...node.childNodes]
    .map((child) =>
      child instanceof Element
        ? writeDrawing(writer, child)
        : escapeSvgText((child.textContent ?? '').replace(unwritable, '')),
    )
    .join('')
  return tag(name, own, content)
}

const radiusOf = (style: CSSStyleDeclaration, { width, height }: DOMRect) => {
  // The top left corner goes for all four, as a rect has only one pair of radii. In a box of 120
  // by 40, a radius of 9999px shrinks by the share 40 / 19998 to 20, which gives a pill.
  const value = style.borderTopLeftRadius
  const [rx = 0, ry = rx] = value.split(' ').map((part) => Number.parseFloat(part))
  // Shares count by width across and by height down: 50% in a box of 80 by 40 gives 40 and 20, an
  // ellipse.
  const isShare = value.includes('%')
  const [x, y] = isShare ? [(rx / 100) * width, (ry / 100) * height] : [rx, ry]
  // Corners that would meet are all made smaller by the same share.
  const share = Math.min(1, width / (2 * x || 1), height / (2 * y || 1))
  return { rx: x * share, ry: y * share }
}

const sideNames = ['Top', 'Right', 'Bottom', 'Left'] as const

/** The ground, the border and the shadow of a box. Most have none, and every look at a style takes its time. */
function writeBox(writer: Writer, boxOf: () => DOMRect, style: CSSStyleDeclaration): string {
  const ground = paint('fill', style.backgroundColor)
  const widths = sideNames.map((side) => {
    const width = Number.parseFloat(style[`border${side}Width`])
    return width && style[`border${side}Style`] !== 'none' ? width : 0
  })
  // Leaves before boxOf is called, so a box without ground and border isn't measured for this.
  if (!ground && widths.every((width) => width === 0)) return ''
  const box = boxOf()
  const place = {
    x: box.left - writer.origin.x,
    y: box.top - writer.origin.y,
    width: box.width,
    height: box.height,
  }
  const radius = radiusOf(style, box)
  const parts: string[] = []
  // The computed value names the colour first, then both offsets, blur and spread. The split
  // passes over commas inside a colour's parentheses and takes the first shadow; an inset one ends
  // in a word and so doesn't match.
  const shadow = /^(.*?)\s(-?[\d.]+)px (-?[\d.]+)px ([\d.]+)px (-?[\d.]+)px$/.exec(
    style.boxShadow.split(/,(?![^(]*\))/)[0]?.trim() ?? '',
  )
  const cast = shadow && plainColor(shadow[1]!)
  if (cast && ground) {
    // A blur radius in CSS is twice the standard deviation that SVG asks for: a blur of 12px
    // becomes 6.
    const id = shadowFilter(writer, Number(shadow![4]) / 2)
    parts.push(
      tag('rect', {
        ...place,
        ...radius,
        x: place.x + Number(shadow![2]),
        y: place.y + Number(shadow![3]),
        fill: cast.color,
        'fill-opacity': cast.opacity,
        filter: `url(#${id})`,
      }),
    )
  }
  // Written after the shadow, because SVG paints later shapes over earlier ones.
  if (ground) parts.push(tag('rect', { ...place, ...radius, ...ground }))
  const sides = sideNames.map((side, i) => ({
    width: widths[i]!,
    color: style[`border${side}Color`],
    kind: style[`border${side}Style`],
  }))
  const [top, right, bottom, left] = sides as [
    (typeof sides)[0],
    (typeof sides)[0],
    (typeof sides)[0],
    (typeof sides)[0],
  ]
  // Dash and gap grow with the border: a dashed one of 2px gets 6 and 4, a dotted one 2 and 2.
  const dash = ({ kind, width }: typeof top) =>
    kind === 'dashed'
      ? `${width * 3} ${width * 2}`
      : kind === 'dotted'
        ? `${width} ${width}`
        : undefined
  if (sides.every(({ width, color }) => width === top.width && color === top.color)) {
    // SVG centres a stroke on its outline, while a border lies within its box. Moving the outline
    // in by half the width makes up for that: with a border of 2, a box 100 wide gets a rect 98
    // wide that starts 1 further in, and the outer edges meet again.
    const w = top.width
    const line = w > 0 ? paint('stroke', top.color) : undefined
    if (line) {
      parts.push(
        tag('rect', {
          x: place.x + w / 2,
          y: place.y + w / 2,
          width: Math.max(0, place.width - w),
          height: Math.max(0, place.height - w),
          rx: Math.max(0, radius.rx - w / 2),
          ry: Math.max(0, radius.ry - w / 2),
          fill: 'none',
          'stroke-width': w,
          'stroke-dasharray': dash(top),
          ...line,
        }),
      )
    }
    return parts.join('')
  }
  const { x, y, width, height } = place
  // Sides that differ are drawn as separate lines, each moved in by half of its own width for the
  // same reason as above.
  const lines = [
    [top, x, y + top.width / 2, x + width, y + top.width / 2],
    [right, x + width - right.width / 2, y, x + width - right.width / 2, y + height],
    [bottom, x, y + height - bottom.width / 2, x + width, y + height - bottom.width / 2],
    [left, x + left.width / 2, y, x + left.width / 2, y + height],
  ] as const
  for (const [side, x1, y1, x2, y2] of lines) {
    const line = side.width > 0 ? paint('stroke', side.color) : undefined
    if (line)
      parts.push(
        tag('line', {
          x1,
          y1,
          x2,
          y2,
          'stroke-width': side.width,
          'stroke-dasharray': dash(side),
          ...line,
        }),
      )
  }
  return parts.join('')
}

function shadowFilter(writer: Writer, blur: number): string {
  const id = `shadow-${String(round(blur)).replace('.', '-')}`
  const filter = `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="${round(blur)}"/></filter>`
  // The id follows from the blur alone, so boxes with equal blur share one filter: 6.25 always
  // gives shadow-6-25.
  if (!writer.defs.includes(filter)) writer.defs.push(filter)
  return id
}

/** A picture where it lies in its box. */
function writePicture(writer: Writer, image: HTMLImageElement, style: CSSStyleDeclaration): string {
  const box = image.getBoundingClientRect()
  if (!box.width || !box.height) return ''
  // A picture without a size of its own, such as one that hasn't loaded, is taken to be as large
  // as its box.
  const [wide, high] = [image.naturalWidth || box.width, image.naturalHeight || box.height]
  const fit = style.objectFit
  const scale =
    fit === 'cover'
      ? Math.max(box.width / wide, box.height / high)
      : Math.min(box.width / wide, box.height / high)
  // A picture of 400 by 200 in a box of 100 by 100 becomes 200 by 100 with cover and 100 by 50
  // when it has to fit inside.
  const [width, height] = fit === 'fill' ? [box.width, box.height] : [wide * scale, high * scale]
  // The position shares out the room that is left over, which is negative with cover: a width of
  // 200 in a box of 100 at 50% starts 50 before the box.
  const [px = 50, py = 50] = style.objectPosition.split(' ').map((part) => Number.parseFloat(part))
  // The markup is finished before the data is there, so the href holds this sign in braces until
  // writeSvg puts the data in. A picture that can't be read leaves an empty href.
  const sign = `picture-${writer.count++}`
  writer.pictures.push(
    pictureData(image, width, height).then((data) => {
      writer.data.set(sign, data ?? '')
    }),
  )
  return tag('image', {
    x: box.left - writer.origin.x + ((box.width - width) * px) / 100,
    y: box.top - writer.origin.y + ((box.height - height) * py) / 100,
    width,
    height,
    preserveAspectRatio: 'none',
    href: `{${sign}}`,
  })
}

/** The sign before an item of a list. */
function writeMarker(writer: Writer, item: Element, style: CSSStyleDeclaration): string {
  const list = item.parentElement
  if (style.listStyleType === 'none' || !list) return ''
  const box = item.getBoundingClientRect()
  // The number is the item's place among the children of its list, counted from 1.
  const sign = list.tagName === 'OL' ? `${[...list.children].indexOf(item) + 1}.` : '•'
  const size = Number.parseFloat(style.fontSize)
  // A line height of "normal" can't be parsed as a number, so it is estimated from the font size.
  const line = Number.parseFloat(style.lineHeight) || size * 1.4
  // The baseline lies a little below the middle of the first line: with a size of 16 and a line of
  // 24 it is 12 + 5.6 = 17.6 under the item's top.
  return tag(
    'text',
    {
      x: box.left - writer.origin.x - size * 0.5,
      y: box.top - writer.origin.y + line / 2 + size * 0.35,
      'font-size': size,
      'font-family': style.fontFamily,
      'text-anchor': 'end',
      ...paint('fill', style.color),
    },
    sign,
  )
}

/**
 * How nodes are turned or mirrored. They stand upright from here on, so that all in them can be measured; all at once, or
 * the page would be laid out anew for each.
 */
function straighten(root: HTMLElement): Writer['turned'] {
  const turned = new Map<Element, DOMMatrix>()
  for (const node of root.querySelectorAll<HTMLElement>(':not(svg, svg *)')) {
    const { transform, rotate, scale } = getComputedStyle(node)
    if (transform === 'none' && rotate === 'none' && scale === 'none') continue
    // CSS applies rotate, then scale, then transform, so the matrices are multiplied in that
    // order. A separate translate isn't read here; it stays on the node and shows in its measured
    // box.
    const matrix = new DOMMatrix()
    if (rotate !== 'none') matrix.rotateSelf(Number.parseFloat(rotate))
    if (scale !== 'none') {
      const [sx = 1, sy = sx] = scale.split(' ').map(Number)
      matrix.scaleSelf(sx, sy)
    }
    if (transform !== 'none') matrix.multiplySelf(new DOMMatrix(transform))
    turned.set(node, matrix)
  }
  for (const node of turned.keys()) {
    // Writes into the nodes' own styles and doesn't put them back, which is why the root has to be
    // a copy.
    Object.assign((node as HTMLElement).style, { transform: 'none', rotate: 'none', scale: 'none' })
  }
  return turned
}

/** A turn around the middle of a box. */
function turnOf({ origin }: Writer, matrix: DOMMatrix, box: DOMRect): string {
  // The box has to be measured after straighten. Read from right to left, the result moves the
  // middle of the box to zero, applies the matrix and moves it back.
  const [x, y] = [box.left + box.width / 2 - origin.x, box.top + box.height / 2 - origin.y]
  const { a, b, c, d, e, f } = matrix
  // Two decimals would be too coarse for factors: an error of 0.005 over a width of 1000 is
  // already 5 units.
  const parts = [a, b, c, d, e, f].map((part) => Math.round(part * 1e5) / 1e5).join(' ')
  return `translate(${round(x)} ${round(y)}) matrix(${parts}) translate(${round(-x)} ${round(-y)})`
}

function writeNode(writer: Writer, node: Element, most: number): string {
  const style = getComputedStyle(node)
  if (style.display === 'none' || style.visibility === 'hidden') return ''
  if (node instanceof SVGSVGElement) {
    const box = node.getBoundingClientRect()
    const shadow = /drop-shadow\((.*?) (-?[\d.]+)px (-?[\d.]+)px ([\d.]+)px\)/.exec(style.filter)
    const drawn = [...node.children].map((child) => writeDrawing(writer, child)).join('')
    // The drawing keeps its viewBox inside a frame of the measured size, so the coordinates of its
    // parts can be copied without being converted.
    const place = {
      x: box.left - writer.origin.x,
      y: box.top - writer.origin.y,
      width: box.width,
      height: box.height,
      viewBox: node.getAttribute('viewBox') ?? undefined,
      preserveAspectRatio: node.getAttribute('preserveAspectRatio') ?? undefined,
      overflow: style.overflow === 'visible' ? 'visible' : undefined,
      color: plainColor(style.color)?.color,
    }
    const svg = tag('svg', place, drawn)
    const cast = shadow && plainColor(shadow[1]!)
    if (!cast) return svg
    const id = `cast-${writer.count++}`
    writer.defs.push(
      `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%"><feDropShadow dx="${shadow![2]}" dy="${shadow![3]}" stdDeviation="${Number(shadow![4])}" flood-color="${cast.color}" flood-opacity="${cast.opacity}"/></filter>`,
    )
    return tag('g', { filter: `url(#${id})` }, svg)
  }
  if (!(node instanceof HTMLElement)) return ''
  let measured: DOMRect | undefined
  const boxOf = () => {
    // Measured at most once per node, and only when something asks for it.
    measured ??= node.getBoundingClientRect()
    return measured
  }
  const matrix = writer.turned.get(node)
  const transform = matrix && turnOf(writer, matrix, boxOf())
  // The box comes first and the children last, in document order, since what is written later lies
  // on top.
  const parts = [writeBox(writer, boxOf, style)]
  if (node instanceof HTMLImageElement) parts.push(writePicture(writer, node, style))
  if (style.display === 'list-item') parts.push(writeMarker(writer, node, style))
  const isCut = style.overflowX !== 'visible'
  // The room can only get narrower on the way down: inside a parent that ends at 500, a cutting
  // box that ends at 300 passes on 300.
  const edge = isCut ? Math.min(most, boxOf().right) : most
  let content = ''
  for (const child of node.childNodes) {
    if (child instanceof Text) content += writeText(writer, child, style, edge)
    else if (child instanceof Element) content += writeNode(writer, child, edge)
  }
  // Only where something would stick out: thousands of frames that cut nothing make a picture slow to open.
  if (
    content &&
    isCut &&
    (node.scrollHeight > node.clientHeight + 1 ||
      node.scrollWidth > node.clientWidth + 1 ||
      (radiusOf(style, boxOf()).rx > 0 && node.querySelector('img')))
  ) {
    const box = boxOf()
    const id = `cut-${writer.count++}`
    const place = {
      x: box.left - writer.origin.x,
      y: box.top - writer.origin.y,
      width: box.width,
      height: box.height,
    }
    // The clip is given in the same coordinates as the content. It goes around the content alone,
    // so the box's own border and shadow stay whole.
    writer.defs.push(tag('clipPath', { id }, tag('rect', { ...place, ...radiusOf(style, box) })))
    content = tag('g', { 'clip-path': `url(#${id})` }, content)
  }
  parts.push(content)
  const all = parts.join('')
  const opacity = Number(style.opacity)
  // One group around everything turns the box together with its content, and fades them as a
  // whole, so that overlapping parts don't show through each other.
  return transform || opacity < 1
    ? tag('g', { transform, opacity: opacity < 1 ? opacity : undefined }, all)
    : all
}

/**
 * What stands in a part of the page as one plain SVG: text line by line, pictures and fonts within, and nothing that a
 * program other than a browser wouldn't know. The part is a copy away from the screen, which is taken apart on the way.
 */
export async function writeSvg(root: HTMLElement, box: Box, background?: string): Promise<string> {
  // Has to come before any measurement, as the turned boxes would otherwise be measured by their
  // outer bounds.
  const turned = straighten(root)
  const { left, top } = root.getBoundingClientRect()
  const writer: Writer = {
    origin: { x: left, y: top },
    turned,
    defs: [],
    fonts: new Map(),
    pictures: [],
    data: new Map(),
    count: 0,
  }
  // Starts at the children, so the root's own ground and border aren't drawn. The walk runs
  // without a pause and leaves the font letters and the list of pictures complete for the next
  // step.
  const content = [...root.children].map((child) => writeNode(writer, child, Infinity)).join('')
  const [fonts] = await Promise.all([fontFaces(writer.fonts), ...writer.pictures])
  // The box counts from the root's top left corner, like the content, and picks the part that is
  // seen.
  const { x, y, width, height } = box
  const view = [x, y, width, height].map(round).join(' ')
  const ground = background && paint('fill', background)
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${round(width)}" height="${round(height)}" viewBox="${view}">`,
    fonts && `<style>${fonts}</style>`,
    `<defs>${writer.defs.join('')}</defs>`,
    ground ? tag('rect', { x, y, width, height, ...ground }) : '',
    content.replace(/\{(picture-\d+)\}/g, (_, sign) => writer.data.get(sign) ?? ''),
    '</svg>',
  ].join('')
}
