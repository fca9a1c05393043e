/*
 * Writes slides as a PowerPoint file, keeping text, shapes, tables, charts and connectors editable
 * where it can. Groups are dissolved first, so that the rest works on a flat list with places
 * measured on the slide. Each element then goes to the writer for its type, or is drawn and added
 * as a picture. Small helpers turn slide units into inches and points on the way. An element or
 * picture background that throws is noted and skipped, so the caller gets both a file and a list
 * of its gaps. The theme goes in last, on the finished bytes.
 */
import type PptxGenJS from 'pptxgenjs'
import { openPicture } from '#core/files/openPicture.ts'
import { isObject, readNumber, readText } from '#lib/read.ts'
import { boundsOf, boxBetween, placedIn } from '#lib/shapes/box.ts'
import { isOnSlide } from '#lib/slides/isOnSlide.ts'
import { readChartData } from '../elements/chartData.ts'
import { connectorWay } from '../elements/connectors.tsx'
import { patternTypes } from '../elements/fills.tsx'
import { readRows } from '../elements/tableRows.ts'
import { fontOf } from '../elements/textStyle.ts'
import { isDark } from '../model/colors.ts'
import { plainStyle } from '../model/plainStyle.ts'
import { childrenOf, type SlideElement, slideWidth, standingById } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'
import { slidePictureAddress } from '../records/pictures.ts'
import type { Slide } from '../records/slides.ts'
import { captureElement, reachOf } from './capture.tsx'
import {
  fileBackground,
  fileColor,
  fileFill,
  isBold,
  nativeShapes,
  needsRasterExport,
} from './pptxRules.ts'
import { withTheme } from './pptxTheme.ts'

type FileSlide = PptxGenJS.Slide

/** The page is 13 1/3 inches wide, so that a point is two units of a slide. */
const inch = slideWidth / (40 / 3)
/**
 * Sizes of type and lines are rounded to hundredths of a point: 25 units give 12.5.
 */
const points = (units: number) => Math.round((units / 2) * 100) / 100

/**
 * Inches for the writer: on a slide 1920 units wide an inch is 144 units, so an x of 288 becomes
 * 2.
 */
const placeOf = ({ x, y, width, height }: Pick<SlideElement, 'x' | 'y' | 'width' | 'height'>) => ({
  x: x / inch,
  y: y / inch,
  w: width / inch,
  h: height / inch,
})
/**
 * Whole degrees within one turn: 450 gives 90. An element that isn't turned gets no rotate key at
 * all.
 */
const turnOf = ({ rotation }: SlideElement) =>
  rotation ? { rotate: Math.round(rotation) % 360 } : {}

/** Without its HTML marks, where there are only these. */
const textOf = ({ content }: SlideElement) =>
  readText(content.text, '') || readText(content.html, '').replace(/<[^>]*>/g, '')

/** A shadow as a file has it. Nothing stands there for 0, which the writer would take for its own usual one. */
function shadowOf(x: number, y: number, blur: number, color: unknown) {
  const shade = fileColor(color)
  if (!shade) return {}
  // The direction in degrees, clockwise from the right because y grows downwards: x 0 and y 4 give
  // 90, x 4 and y -4 give 315. A shadow straight to the right comes out as 0 and is written as
  // 359.
  const angle = Math.round((Math.atan2(y, x) * 180) / Math.PI + 360) % 360
  return {
    shadow: {
      type: 'outer' as const,
      angle: angle || 359,
      offset: points(Math.hypot(x, y)) || 0.01,
      blur: points(blur) || 0.01,
      color: shade.color,
      opacity: 1 - (shade.transparency ?? 0) / 100 || 0.01,
    },
  }
}

/**
 * Picks the numbers and the colour out of a CSS shadow, wherever the colour stands: "0 4px 12px
 * rgba(0,0,0,0.2)" gives x 0, y 4 and blur 12. The spread isn't read.
 */
function boxShadowOf({ style }: SlideElement) {
  const text = readText(style.boxShadow, '')
  const [, x, y, blur] = /(-?[\d.]+)(?:px)? (-?[\d.]+)(?:px)? ([\d.]+)/.exec(text) ?? []
  const color = /rgba?\([^)]*\)|#[\da-f]{3,8}/i.exec(text)?.[0]
  // x is still text here, so "0" counts as present. Only a failed match, as with "none", leaves it
  // undefined and gives no shadow.
  return x && color ? shadowOf(Number(x), Number(y), Number(blur), color) : {}
}

const aligns = new Set(['left', 'center', 'right', 'justify'])
const verticals: Record<string, 'top' | 'middle' | 'bottom'> = {
  top: 'top',
  middle: 'middle',
  center: 'middle',
  bottom: 'bottom',
}

/**
 * Adds one text box with a paragraph for each line of the text. An element with nothing but blanks
 * adds nothing.
 */
function exportTextElement(page: FileSlide, element: SlideElement): void {
  const text = textOf(element)
  if (!text.trim()) return
  const { style, content } = element
  const list = readText(content.listType ?? style.listType, '')
  const bullet = /^(bullet|unordered)$/.test(list)
    ? true
    : /^(numbered|ordered)$/.test(list)
      ? { type: 'number' as const }
      : undefined
  const align = readText(style.textAlign, 'left')
  const height = Number.parseFloat(String(style.lineHeight ?? 1.3))
  // An unset spacing parses to NaN, which the isFinite check below drops, so the writer gets no
  // charSpacing.
  const spacing = Number.parseFloat(String(style.letterSpacing))
  const ground = fileColor(style.backgroundColor)
  const radius = Number.parseInt(String(style.borderRadius), 10)
  const color = fileColor(style.color ?? style.fontColor ?? '#0F172A')
  const opacity = readNumber(style.opacity, 1)
  const capitals = readText(style.textTransform, '')
  // The change of case is made in the letters themselves, since no option for it goes to the
  // writer.
  const written =
    capitals === 'uppercase'
      ? text.toUpperCase()
      : capitals === 'lowercase'
        ? text.toLowerCase()
        : text
  const lines = written.split('\n')
  // The last line gets no break, or an empty paragraph would follow it, and blank lines get no
  // bullet. An opacity below 1 takes the place of the colour's own transparency: 0.75 gives 25. A
  // line height of 1.3 becomes a multiple of 1.08. Round corners are written only where there is a
  // ground to show them.
  page.addText(
    lines.map((line, i) => ({
      text: line,
      options: { breakLine: i < lines.length - 1, ...(bullet && line.trim() && { bullet }) },
    })),
    {
      ...placeOf(element),
      ...turnOf(element),
      fontSize: points(readNumber(style.fontSize, 24) || 24),
      fontFace: fontOf(style, 'Inter'),
      color: color?.color ?? '0F172A',
      transparency: opacity < 1 ? Math.round((1 - opacity) * 100) : color?.transparency,
      bold: isBold(style),
      italic: style.fontStyle === 'italic',
      ...(readText(style.textDecoration, '').includes('underline') && {
        underline: { style: 'sng' },
      }),
      align: aligns.has(align) ? (align as 'left') : 'left',
      valign: verticals[readText(style.verticalAlign, 'top')] ?? 'top',
      margin: points(readNumber(style.padding, 0)),
      wrap: true,
      isTextBox: true,
      // A font's own line is a fifth higher than its letters.
      ...(height > 0 && { lineSpacingMultiple: Math.round((height / 1.2) * 100) / 100 }),
      ...(Number.isFinite(spacing) && spacing !== 0 && { charSpacing: points(spacing) }),
      ...(ground && { fill: ground }),
      ...(style.textStrokeEnabled === true && {
        outline: {
          color: fileColor(style.textStrokeColor ?? '#000000')?.color ?? '000000',
          size: points(readNumber(style.textStrokeWidth, 1)),
        },
      }),
      ...(style.textShadowEnabled === true
        ? shadowOf(
            readNumber(style.textShadowX, 2),
            readNumber(style.textShadowY, 2),
            readNumber(style.textShadowBlur, 4),
            style.textShadowColor ?? '#00000066',
          )
        : boxShadowOf(element)),
      ...(radius > 0 &&
        ground && {
          shape: 'roundRect' as PptxGenJS.ShapeType,
          rectRadius: Math.min(radius / 100, 0.5),
        }),
    },
  )
}

const dashes: Record<string, 'dash' | 'sysDot'> = { dashed: 'dash', dotted: 'sysDot' }
/**
 * Made to be spread into a line's options: a missing or unknown dash gives an empty object, and
 * the line stays solid.
 */
const dashOf = ({ strokeDash }: SlideElement['style']) => {
  const dashType = dashes[readText(strokeDash, '')]
  return dashType ? { dashType } : {}
}

/**
 * From the editor's names for line ends to those of the file. A name that isn't here gives
 * undefined, so no particular head is asked for.
 */
const heads: Record<string, 'none' | 'triangle' | 'oval' | 'diamond'> = {
  none: 'none',
  arrow: 'triangle',
  circle: 'oval',
  diamond: 'diamond',
}

/**
 * Adds a shape that PowerPoint has itself. Words in it go through addText with the same options,
 * so that shape and words are one object and move together.
 */
function exportShapeElement(page: FileSlide, element: SlideElement): void {
  const { content, style, width, height } = element
  const kind = readText(content.shapeType, 'rectangle')
  const shape = nativeShapes[kind] as PptxGenJS.ShapeType | undefined
  if (!shape) return
  const isLine = shape === 'line'
  const radius = readNumber(style.borderRadius, 0)
  const fill = isLine
    ? undefined
    : fileFill(style.backgroundColor ?? style.fill ?? content.fill ?? '#3B82F6', style.opacity)
  // A line has no area, so its fill colour serves for the stroke when no border or stroke colour
  // is set. It is also 4 units wide by default, where other shapes have no border until a width is
  // given.
  const stroke = fileColor(style.borderColor ?? style.stroke ?? (isLine ? style.fill : undefined))
  const wide =
    Number.parseFloat(String(style.borderWidth ?? style.strokeWidth ?? (isLine ? 4 : 0))) || 0
  // A line lies in the middle of its box, and a file knows its ends alone.
  const place = placeOf({
    ...element,
    ...(kind === 'line-h' && { y: element.y + height / 2, height: 0 }),
    ...(kind === 'line-v' && { x: element.x + width / 2, width: 0 }),
  })
  // A plain rect has no corner radius in the file, so a rounded one must be written as roundRect.
  // The radius is held to half the shorter side: 80 on a box of 200 by 100 counts as 50.
  const isRound = shape === 'rect' && radius > 0
  // A file's line runs from the upper left to the lower right of its box. The flipV for the kind
  // 'line' makes it rise from the lower left instead; 'line-h' and 'line-v' are flat and need
  // none.
  const options = {
    ...place,
    ...turnOf(element),
    ...(fill && { fill }),
    ...(stroke &&
      wide > 0 && {
        line: {
          ...stroke,
          width: points(wide),
          ...dashOf(style),
          ...(isLine && {
            beginArrowType: heads[readText(style.startArrow, 'none')],
            endArrowType: heads[readText(style.endArrow, 'none')],
          }),
        },
      }),
    ...(kind === 'line' && { flipV: true }),
    ...boxShadowOf(element),
    ...((isRound || (shape === 'roundRect' && radius > 0)) && {
      rectRadius: Math.min(radius, Math.min(width, height) / 2) / inch,
    }),
  }
  const name = isRound ? ('roundRect' as PptxGenJS.ShapeType) : shape
  const text = textOf(element)
  if (!text.trim()) {
    page.addShape(name, options)
    return
  }
  page.addText(text, {
    ...options,
    shape: name,
    align: 'center',
    valign: 'middle',
    fontSize: points(readNumber(style.shapeTextSize, 18)),
    fontFace: fontOf(style, 'Inter'),
    bold: isBold({ fontWeight: style.shapeTextWeight }),
    color: fileColor(style.shapeTextColor)?.color ?? 'FFFFFF',
    margin: 4,
  })
}

const hasPattern = ({ style }: SlideElement) => patternTypes.includes(style.patternType as 'dots')

/** A pattern as a picture, and on it the words, which can still be changed. */
async function exportPattern(page: FileSlide, element: SlideElement): Promise<void> {
  const { content, style } = element
  // The picture goes in first, so that the words added afterwards lie above it. Its text is
  // emptied, or the words would be seen twice.
  await rasteriseElementToSlide(page, { ...element, content: { ...content, text: '' } })
  if (!textOf(element).trim()) return
  // The picture already shows fill, border and shadow. The colours are set to 'transparent' and
  // not left out, because exportShapeElement would fall back to its blue for a missing one.
  const bare = { ...style, fill: 'transparent', backgroundColor: 'transparent', borderWidth: 0 }
  exportShapeElement(page, { ...element, style: { ...bare, boxShadow: '' } })
}

function exportTableElement(page: FileSlide, element: SlideElement): void {
  const { content, style, width, height } = element
  const rows = readRows(content.rows ?? content.data)
  if (!rows.length) return
  // The widest row decides, with spans counted: cells spanning 2 and 1 make three columns. At
  // least 1, so that the width is never divided by zero below.
  const columns = Math.max(
    1,
    ...rows.map((row) => row.reduce((sum, { colSpan = 1 }) => sum + colSpan, 0)),
  )
  const fontSize = points(readNumber(style.fontSize, 14))
  const header = fileColor(style.headerBg ?? style.headerBgColor)
  const hasHeader = content.headerRow === true
  const usual = fileColor(style.color ?? '#0F172A')?.color
  // The columns share the width equally and the rows the height. Cell padding is handed over in
  // inches: 10 units are 5 points, or about 0.07. Without autoPage the writer doesn't carry a tall
  // table over to further slides.
  page.addTable(
    rows.map((row, at) =>
      row.map(({ text, fill, color, bold, rowSpan, colSpan }) => {
        const isHead = hasHeader && at === 0
        // A cell's own fill comes before the header's, just as its own colour does below. Header
        // words without a colour are white on a dark header and dark otherwise.
        const ground = fileColor(fill) ?? (isHead ? header : undefined)
        const headColor = header && isDark(header.color) ? 'FFFFFF' : '0F172A'
        return {
          text,
          options: {
            fontSize,
            fontFace: fontOf(style, 'Inter'),
            valign: 'middle' as const,
            bold: bold || isHead,
            color: fileColor(color)?.color ?? (isHead ? headColor : usual),
            ...(ground && { fill: ground }),
            ...(rowSpan && { rowspan: rowSpan }),
            ...(colSpan && { colspan: colSpan }),
          },
        }
      }),
    ),
    {
      ...placeOf(element),
      colW: Array.from({ length: columns }, () => width / inch / columns),
      rowH: rows.map(() => height / inch / rows.length),
      border: { type: 'solid', pt: 0.5, color: fileColor(style.borderColor)?.color ?? 'CCCCCC' },
      margin: points(readNumber(style.cellPadding, 10)) / 72,
      autoPage: false,
    },
  )
}

const charts: Record<string, 'bar' | 'line' | 'area' | 'pie' | 'doughnut'> = {
  bar: 'bar',
  line: 'line',
  area: 'area',
  pie: 'pie',
  donut: 'doughnut',
}

/**
 * Writes a chart with its numbers, so that it can still be edited in PowerPoint. An unknown type,
 * or data without labels or datasets, adds nothing.
 */
function exportChartElement(
  page: FileSlide,
  element: SlideElement,
  palette: readonly string[],
): void {
  const { content, style } = element
  const kind = charts[readText(content.chartType, 'bar')]
  // The data may lie under content.data or in the content itself.
  const { labels, datasets } = readChartData(isObject(content.data) ? content.data : content)
  if (!kind || !labels.length || !datasets.length) return
  const isRound = kind === 'pie' || kind === 'doughnut'
  const fontSize = points(readNumber(style.fontSize, 11))
  const fontFace = fontOf(style, 'Inter')
  const color = fileColor(style.color)?.color ?? '64748B'
  // A pie or doughnut shows a single series, so only the first dataset is taken. Values are
  // matched to the labels, with 0 for gaps: three labels and the values 5 and 8 give 5, 8, 0, and
  // values beyond the last label are dropped.
  const series = (isRound ? datasets.slice(0, 1) : datasets).map(({ label, values }) => ({
    name: label || 'Series',
    labels: [...labels],
    values: labels.map((_, i) => values[i] ?? 0),
  }))
  // Round charts need a colour for each slice, the others one for each dataset, whose own colour
  // comes first. The palette starts again when it runs out: of five colours, the sixth slice takes
  // the first.
  const colors = isRound
    ? labels.map((_, i) => palette[i % palette.length]!)
    : datasets.map((set, i) => set.color ?? palette[i % palette.length]!)
  page.addChart(kind as PptxGenJS.CHART_NAME, series, {
    ...placeOf(element),
    showTitle: false,
    showLegend: isRound || datasets.length > 1,
    legendPos: 'b',
    legendFontSize: fontSize,
    legendColor: color,
    legendFontFace: fontFace,
    catAxisLabelFontFace: fontFace,
    valAxisLabelFontFace: fontFace,
    chartColors: colors.map((each) => fileColor(each)?.color ?? '3B82F6'),
    catAxisLabelFontSize: fontSize,
    valAxisLabelFontSize: fontSize,
    catAxisLabelColor: color,
    valAxisLabelColor: color,
    barGapWidthPct: 30,
    // Nobody counts the digits of millions.
    ...(series.some(({ values }) => values.some((value) => Math.abs(value) >= 1000)) && {
      valAxisLabelFormatCode: '#,##0',
    }),
    valGridLine: { style: 'dash', color: 'E2E8F0', size: 0.5 },
    // Or one area hides those behind it.
    ...(kind === 'area' && { chartColorsOpacity: 30 }),
    ...(kind === 'doughnut' && { holeSize: 50 }),
    ...(isRound && { showPercent: true, dataLabelFontSize: fontSize, dataLabelColor: 'FFFFFF' }),
  })
}

/** A connector as one line with its heads, however it runs. */
function exportConnector(
  page: FileSlide,
  connector: SlideElement,
  all: readonly SlideElement[],
): void {
  // The list must be the one without groups, or ends inside a group would have places measured in
  // that group. A connector is left out when either end isn't found, as when the end was filtered
  // out because the file goes without notes.
  const byId = standingById(all)
  const { sourceId, targetId } = connector.content
  const [source, target] = [byId.get(sourceId as string), byId.get(targetId as string)]
  if (!source || !target) return
  const { style } = connector
  const { d, start, end } = connectorWay(connector, source, target)
  const line = {
    color: fileColor(style.strokeColor)?.color ?? '64748B',
    width: points(readNumber(style.strokeWidth, 2)),
    ...dashOf(style),
    beginArrowType: heads[readText(style.startArrow, 'none')],
    endArrowType: heads[readText(style.endArrow, 'arrow')],
  }
  // Reads the points back from the path's text: "M 10 20 C 30 20 50 80 70 80" gives four of them.
  // Very small numbers can be printed as 1e-7, so exponents are matched too.
  const way = [...d.matchAll(/(-?[\d.]+(?:e-?\d+)?) (-?[\d.]+(?:e-?\d+)?)/g)].map(([, x, y]) => ({
    x: Number(x),
    y: Number(y),
  }))
  // Each point counts as a box without size. A curve's control points are included, so the curve
  // can't leave this frame.
  const { x, y, width, height } = boundsOf(way.map((at) => ({ ...at, width: 0, height: 0 })))!
  // A way with two points or almost no width or height is written as a plain line. A box doesn't
  // say where the line starts, so the flips do: from (300, 100) to (100, 200) only flipH is set.
  if (way.length === 2 || width < 1 || height < 1) {
    page.addShape('line' as PptxGenJS.ShapeType, {
      ...placeOf(boxBetween(start, end)),
      flipH: end.x < start.x,
      flipV: end.y < start.y,
      line,
    })
    return
  }
  // A custom shape measures its points from its own corner, in inches, not from the slide's.
  const [from, ...others] = way.map((at) => ({ x: (at.x - x) / inch, y: (at.y - y) / inch }))
  // These names fit a curve, whose path has a start, two control points and an end. A way with
  // corners uses the whole of others instead, however many there are.
  const [out, into, to] = others
  page.addShape('custGeom' as PptxGenJS.ShapeType, {
    ...placeOf({ x, y, width, height }),
    line,
    points: d.includes('C')
      ? [
          { ...from!, moveTo: true },
          { ...to!, curve: { type: 'cubic', x1: out!.x, y1: out!.y, x2: into!.x, y2: into!.y } },
        ]
      : [{ ...from!, moveTo: true }, ...others],
  })
}

/** The part of a picture that is seen: what it hides is no part of the file. */
async function exportImage(page: FileSlide, element: SlideElement): Promise<void> {
  // Draws what the frame shows onto a canvas and adds that. Throwing here is how exportDeckToPptx
  // learns that the picture is missing.
  const { content, style, width, height } = element
  const address = await slidePictureAddress(readText(content.src, ''))
  if (!address) throw new Error('The picture can’t be read.')
  // The mode for cross-origin pictures matters: one loaded without it would taint the canvas, and
  // toDataURL would throw below.
  const picture = await openPicture(address, 'anonymous')
  // A picture such as an SVG may have no size of its own and report 0; the frame's size then
  // stands in.
  const [wide, high] = [picture.naturalWidth || width, picture.naturalHeight || height]
  // The larger ratio fills the whole frame and the overflow is cut evenly. A picture of 4000 by
  // 2000 in a frame of 800 by 800 gets 0.4, is drawn at 1600 by 800 and loses 400 on each side.
  const scale = Math.max(width / wide, height / high)
  // Keeps the picture's own pixels up to twice the frame: a scale of 0.4 would allow 2.5 and is
  // held to 2. A picture smaller than its frame stays at 1, as more pixels would add no detail.
  const sharpness = Math.min(2, Math.max(1, 1 / scale))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * sharpness))
  canvas.height = Math.max(1, Math.round(height * sharpness))
  const pen = canvas.getContext('2d')!
  // From here on the drawing is measured in slide units, whatever the sharpness.
  pen.scale(sharpness, sharpness)
  const radius = Math.min(readNumber(style.borderRadius, 0), width / 2, height / 2)
  if (radius > 0) {
    pen.beginPath()
    pen.roundRect(0, 0, width, height, radius)
    pen.clip()
  }
  // Clip, filter and alpha act only on what is drawn after them, so they must be set before
  // drawImage.
  pen.filter = plainStyle(style.filter) ?? 'none'
  pen.globalAlpha = readNumber(style.opacity, 1)
  const [w, h] = [wide * scale, high * scale]
  pen.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h)
  // JPEG has no transparency, so cut corners or a lower opacity need PNG. So does a source that
  // isn't named as a JPEG, since it may have clear parts.
  const isPhoto =
    /\.jpe?g(\?|$)/i.test(address) && radius === 0 && readNumber(style.opacity, 1) === 1
  page.addImage({
    ...placeOf(element),
    ...turnOf(element),
    data: canvas.toDataURL(isPhoto ? 'image/jpeg' : 'image/png', 0.9),
    altText: readText(content.alt, ''),
  })
}

/** Draws an element and adds it as a picture. */
export async function rasteriseElementToSlide(
  page: FileSlide,
  element: SlideElement,
): Promise<void> {
  const canvas = await captureElement(element)
  // The captured picture goes beyond the element's box by this much on every side, so its place
  // must grow equally: 200 wide with a reach of 20 becomes 240 and starts 20 further left. The
  // centre stays put, so the rotation still fits.
  const reach = reachOf(element)
  const { x, y, width, height } = element
  page.addImage({
    ...placeOf({
      x: x - reach,
      y: y - reach,
      width: width + 2 * reach,
      height: height + 2 * reach,
    }),
    ...turnOf(element),
    data: canvas.toDataURL('image/png'),
    altText: textOf(element) || readText(element.content.code, '').slice(0, 500),
  })
}

/** What stands in groups, each at its place on the slide and turned as it is seen. */
export function withoutGroups(elements: readonly SlideElement[]): SlideElement[] {
  // Children take the group's place in the list, which keeps the stacking order. They get their
  // place on the slide before the next call, so a group within a group is resolved from outside
  // in. Opacities multiply: 0.5 on the group and 0.8 on the child give 0.4.
  return elements.flatMap((element): SlideElement[] => {
    if (element.type !== 'group') return [element]
    const { opacity } = element.style
    return withoutGroups(
      childrenOf(element).map((child) => ({
        ...child,
        ...placedIn(element, child),
        style: {
          ...child.style,
          ...(opacity !== undefined && {
            opacity: readNumber(opacity, 1) * readNumber(child.style.opacity, 1),
          }),
        },
      })),
    )
  })
}

const fileType = 'application/vnd.openxmlformats-officedocument.presentationml.presentation'

interface ExportOptions {
  onProgress?: (text: string) => void
  includeNotes?: boolean
}

/**
 * One thing that couldn't be written. Slides count from 1 here, and what holds the first 40
 * characters of the element's words, or its type if it has none.
 */
export interface Missing {
  slide: number
  what: string
}

/** Writes a deck as a PowerPoint file, and names what couldn't be written. */
export async function exportDeckToPptx(
  slides: readonly Slide[],
  title: string,
  theme: DeckTheme,
  { onProgress, includeNotes = true }: ExportOptions = {},
): Promise<{ file: Blob; missing: readonly Missing[] }> {
  // The writer is loaded only when an export runs; the import at the top is for types alone.
  const [{ default: Writer }, { chartPalette }] = await Promise.all([
    import('pptxgenjs'),
    import('../elements/chartData.ts'),
  ])
  const file = new Writer()
  file.title = title
  // This layout is 13.33 by 7.5 inches, the width that inch is reckoned from. Another one would
  // shift and resize everything.
  file.layout = 'LAYOUT_WIDE'
  const missing: Missing[] = []
  for (const [at, { elements, background, notes }] of slides.entries()) {
    onProgress?.(`Processing slide ${at + 1} of ${slides.length}...`)
    const page = file.addSlide()
    if (includeNotes && notes.trim()) page.addNotes(notes)
    // A background picture is added as an ordinary image over the whole slide, before the
    // elements, so that it lies beneath them and is cropped as any other.
    if (background?.type === 'image') {
      try {
        await exportImage(page, {
          id: '',
          type: 'image',
          x: 0,
          y: 0,
          width: 1920,
          height: 1080,
          rotation: 0,
          locked: false,
          content: { src: background.value },
          style: {},
        })
      } catch (error) {
        console.warn('Failed to convert a background, skipping:', error)
        missing.push({ slide: at + 1, what: 'the background' })
      }
    } else if (background) {
      page.background = { color: fileBackground(background.value, background.type) }
    }
    // Who gets no notes gets nothing else that was put aside.
    const flat = withoutGroups(elements).filter(
      (element) => includeNotes || element.type === 'connector' || isOnSlide(element),
    )
    // One after another, because the order of adding is the order of stacking.
    for (const element of flat) {
      const { id, type } = element
      try {
        // The order of these checks matters. Connectors come first because they need the other
        // elements, and needsRasterExport comes before the types, so that it can overrule their
        // own writers.
        if (type === 'connector') exportConnector(page, element, flat)
        else if (needsRasterExport(element)) await rasteriseElementToSlide(page, element)
        else if (type === 'text') exportTextElement(page, element)
        else if (type === 'shape' && hasPattern(element)) await exportPattern(page, element)
        else if (type === 'shape') exportShapeElement(page, element)
        else if (type === 'table') exportTableElement(page, element)
        else if (type === 'chart') exportChartElement(page, element, chartPalette)
        else if (type === 'image') await exportImage(page, element)
        // An empty frame for a picture is no part of a talk.
        else if (type !== 'placeholder') await rasteriseElementToSlide(page, element)
      } catch (error) {
        console.warn(`Failed to convert element ${id} (${type}), skipping:`, error)
        missing.push({ slide: at + 1, what: textOf(element).slice(0, 40) || type })
      }
    }
  }
  // Written as bytes and not as a Blob, because withTheme works on the bytes of the finished file.
  const bytes = (await file.write({ outputType: 'uint8array' })) as Uint8Array
  return { file: new Blob([withTheme(bytes, theme) as BlobPart], { type: fileType }), missing }
}
