import { isLineName, linePath, lineStyle, withConnectors } from './lines.ts'
import { type ColorScheme, readColor, readFill } from './pptxColors.ts'
import { readZip } from './readZip.ts'
import { readXml, type XmlNode } from './xml.ts'

// Reads a PowerPoint file into slides of 1920 by 1080 units. Pictures are named as they lie in the file (`media:…`):
// whoever has the file puts them where pictures belong. Nothing that it names elsewhere is fetched.

type Values = Record<string, unknown>

export interface ReadElement {
  type: string
  x: number
  y: number
  width: number
  height: number
  rotation: number
  locked: boolean
  content: Values
  style: Values
  /** By which the file's connectors name it. */
  key?: string
  /** What a line holds on to, by their keys. */
  joins?: { from: string; to: string; lineType: string }
}

interface ReadBackground {
  type: 'solid' | 'gradient' | 'image'
  value: string
}

export interface ReadSlide {
  elements: ReadElement[]
  notes: string
  background?: ReadBackground
  /** What its master and layout draw behind it, by name. */
  ground?: string
}

export interface ReadGround {
  elements: ReadElement[]
  background?: ReadBackground
}

export interface ReadTheme {
  colors: Record<string, string>
  fonts: { heading: string; body: string }
}

export interface ReadDeck {
  title?: string
  slides: ReadSlide[]
  grounds: Record<string, ReadGround>
  /** What new slides take so that they look like these. */
  theme?: ReadTheme
  /** Where the file's slides lie on ours, which may be wider. */
  frame: { x: number; y: number; width: number; height: number }
}

/** As much as the texts of a very long deck take. */
const mostText = 60 * 1024 * 1024
const mostSlides = 1000

export const mediaMark = 'media:'

interface Placed {
  x: number
  y: number
  width: number
  height: number
}

/** A slide, layout or master with what stands around it. */
interface Sheet {
  name: string
  root: XmlNode
  links: ReadonlyMap<string, string>
}

interface Reading {
  files: ReadonlyMap<string, Uint8Array>
  sheets: Map<string, Sheet | undefined>
  scale: number
}

const folderOf = (name: string) => name.slice(0, name.lastIndexOf('/') + 1)

/** "ppt/slides/" and "../media/a.png" lead to "ppt/media/a.png". */
function resolved(folder: string, target: string): string {
  if (target.startsWith('/')) return target.slice(1)
  const parts: string[] = []
  for (const part of (folder + target).split('/')) {
    if (part === '..') parts.pop()
    else if (part !== '.') parts.push(part)
  }
  return parts.join('/')
}

function linksOf({ files }: Reading, name: string): Map<string, string> {
  const folder = folderOf(name)
  const root = readXml(files.get(`${folder}_rels/${name.slice(folder.length)}.rels`))
  return new Map(
    (root?.all('Relationship') ?? []).flatMap((link) => {
      const [id, target] = [link.attr('Id'), link.attr('Target')]
      if (!id || !target || link.attr('TargetMode') === 'External') return []
      return [
        [id, resolved(folder, target)],
        [`type ${link.attr('Type')?.split('/').at(-1)}`, resolved(folder, target)],
      ] as [string, string][]
    }),
  )
}

function sheetOf(reading: Reading, name: string | undefined): Sheet | undefined {
  if (!name) return undefined
  if (reading.sheets.has(name)) return reading.sheets.get(name)
  const root = readXml(reading.files.get(name))
  const sheet = root && { name, root, links: linksOf(reading, name) }
  reading.sheets.set(name, sheet)
  return sheet
}

const treeOf = (sheet: Sheet | undefined) => sheet?.root.at('cSld', 'spTree')
const placeholderOf = (shape: XmlNode) => {
  const about = shape.children.find(({ name }) => /^nv.*Pr$/.test(name))
  return about?.at('nvPr', 'ph')
}

/** Titles of one kind stand for each other, and so do texts. */
const kindOf = (holder: XmlNode) => {
  const type = holder.attr('type') ?? 'body'
  if (type === 'ctrTitle') return 'title'
  return type === 'obj' || type === 'subTitle' ? 'body' : type
}

/** The shape of a layout or master that a placeholder takes after. */
function modelOf(sheet: Sheet | undefined, own: XmlNode): XmlNode | undefined {
  const shapes = treeOf(sheet)?.children.filter((shape) => placeholderOf(shape)) ?? []
  const index = own.attr('idx')
  return (
    (index !== undefined
      ? shapes.find((shape) => placeholderOf(shape)!.attr('idx') === index)
      : undefined) ?? shapes.find((shape) => kindOf(placeholderOf(shape)!) === kindOf(own))
  )
}

interface Surroundings {
  reading: Reading
  sheet: Sheet
  layout?: Sheet
  master?: Sheet
  scheme: ColorScheme
  fonts: { major: string; minor: string }
  defaults?: XmlNode
}

const isOn = (value: string | undefined) => value === '1' || value === 'true'

/** Path data whose shape is mirrored in its box. */
function mirrored(path: string, transform: XmlNode | undefined): string {
  const [isWide, isHigh] = [isOn(transform?.attr('flipH')), isOn(transform?.attr('flipV'))]
  if (!isWide && !isHigh) return path
  let count = 0
  return path.replace(/[A-Z]|-?[\d.]+/g, (part) => {
    if (/[A-Z]/.test(part)) return part
    const isX = count++ % 2 === 0
    const value = Number(part)
    return String(Math.round((isX ? isWide : isHigh) ? (100 - value) * 100 : value * 100) / 100)
  })
}

/** Shapes that are another one in the mirror. */
const inMirror: Record<string, string> = {
  'arrow-right': 'arrow-left',
  'arrow-left': 'arrow-right',
}
const pathInMirror: Record<string, string> = {
  'right-triangle': 'M 100 0 L 100 100 L 0 100 Z',
  parallelogram: 'M 0 0 L 80 0 L 100 100 L 20 100 Z',
}

const boxOf = (transform: XmlNode | undefined): (Placed & { rotation: number }) | undefined => {
  const [from, size] = [transform?.at('off'), transform?.at('ext')]
  if (!from || !size) return undefined
  return {
    x: from.number('x') ?? 0,
    y: from.number('y') ?? 0,
    width: size.number('cx') ?? 0,
    height: size.number('cy') ?? 0,
    rotation: (transform!.number('rot') ?? 0) / 60_000,
  }
}

const shapeNames: Record<string, string> = {
  rect: 'rectangle',
  roundRect: 'rounded-rect',
  round2SameRect: 'rounded-rect',
  ellipse: 'ellipse',
  triangle: 'triangle',
  rtTriangle: 'right-triangle',
  diamond: 'diamond',
  pentagon: 'pentagon',
  hexagon: 'hexagon',
  octagon: 'octagon',
  parallelogram: 'parallelogram',
  trapezoid: 'trapezoid',
  plus: 'cross',
  mathPlus: 'cross',
  heart: 'heart',
  cloud: 'cloud',
  teardrop: 'drop',
  chevron: 'chevron',
  homePlate: 'pentagon-arrow',
  rightArrow: 'arrow-right',
  leftArrow: 'arrow-left',
  upArrow: 'arrow-up',
  downArrow: 'arrow-down',
  leftRightArrow: 'arrow-left-right',
  star4: 'star-4',
  star5: 'star-5',
  star6: 'star-6',
  star8: 'star-8',
  star12: 'star-12',
  wedgeRectCallout: 'callout',
  wedgeRoundRectCallout: 'callout-round',
  wedgeEllipseCallout: 'callout-oval',
  can: 'cylinder',
  flowChartDocument: 'document',
  flowChartDelay: 'delay',
  flowChartTerminator: 'terminator',
  flowChartDecision: 'diamond',
  flowChartProcess: 'rectangle',
  flowChartMagneticDisk: 'cylinder',
}

/** An outline that somebody drew, as path data in a box of 100 by 100. */
function ownPath(geometry: XmlNode | undefined): string | undefined {
  const paths = geometry?.at('pathLst')?.all('path') ?? []
  const data = paths.map((path) => {
    const [wide, high] = [path.number('w') || 1, path.number('h') || 1]
    const round = (value: number) => Math.round(value * 100) / 100
    const points = (node: XmlNode) =>
      node
        .all('pt')
        .map(
          (point) =>
            `${round((100 * (point.number('x') ?? 0)) / wide)} ${round((100 * (point.number('y') ?? 0)) / high)}`,
        )
        .join(' ')
    const letters: Record<string, string> = {
      moveTo: 'M',
      lnTo: 'L',
      cubicBezTo: 'C',
      quadBezTo: 'Q',
    }
    return path.children
      .map((node) =>
        node.name === 'close'
          ? 'Z'
          : letters[node.name]
            ? `${letters[node.name]} ${points(node)}`
            : '',
      )
      .filter(Boolean)
      .join(' ')
  })
  return data.filter(Boolean).join(' ') || undefined
}

interface RunLook {
  size?: number
  color?: string
  font?: string
  isBold?: boolean
  isItalic?: boolean
  isUnderlined?: boolean
  capitals?: boolean
  /** Between letters, in points. */
  spacing?: number
  /** Around letters: its colour and its width. */
  outline?: readonly [color: string, width: number]
}
interface ParagraphLook extends RunLook {
  align?: string
  bullet?: 'bullet' | 'numbered' | 'none'
  lineHeight?: number
  /** Between two paragraphs: in points, or in parts of the letters' size. */
  gap?: { points: number } | { share: number }
}

function runLook(node: XmlNode | undefined, { scheme, fonts }: Surroundings): RunLook {
  if (!node) return {}
  const font = node.at('latin')?.attr('typeface')
  const color = readColor(node.at('solidFill'), scheme)
  const size = node.number('sz')
  const line = node.at('ln')
  const outline = readFill(line, scheme)
  return {
    ...(size && { size: size / 100 }),
    ...(color && { color }),
    ...(font && {
      font: font.startsWith('+mj') ? fonts.major : font.startsWith('+mn') ? fonts.minor : font,
    }),
    ...(node.attr('b') !== undefined && { isBold: isOn(node.attr('b')) }),
    ...(node.attr('i') !== undefined && { isItalic: isOn(node.attr('i')) }),
    ...(node.attr('u') !== undefined && { isUnderlined: node.attr('u') !== 'none' }),
    ...(node.attr('cap') !== undefined && { capitals: node.attr('cap') === 'all' }),
    ...(node.number('spc') !== undefined && { spacing: node.number('spc')! / 100 }),
    ...(outline &&
      outline !== 'none' && { outline: [outline, line?.number('w') ?? 9525] as const }),
  }
}

const aligns: Record<string, string> = { l: 'left', ctr: 'center', r: 'right', just: 'justify' }

function paragraphLook(node: XmlNode | undefined, around: Surroundings): ParagraphLook {
  if (!node) return {}
  const align = aligns[node.attr('algn') ?? '']
  const height = node.at('lnSpc', 'spcPct')?.number('val')
  const [points, share] = ['spcPts', 'spcPct'].map((kind) =>
    ['spcBef', 'spcAft']
      .map((side) => node.at(side, kind)?.number('val'))
      .reduce((sum, value) => (value === undefined ? sum : (sum ?? 0) + value), undefined),
  )
  const bullet = node.at('buNone')
    ? 'none'
    : node.at('buAutoNum')
      ? 'numbered'
      : node.at('buChar') || node.at('buBlip')
        ? 'bullet'
        : undefined
  return {
    ...runLook(node.at('defRPr'), around),
    ...(align && { align }),
    ...(bullet && { bullet }),
    ...(height && { lineHeight: height / 100_000 }),
    ...(points !== undefined
      ? { gap: { points: points / 100 } }
      : share !== undefined && { gap: { share: share / 100_000 } }),
  }
}

const escapeHtml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** A shape's text with how it is written, taken after what stands above it in the file. */
function readText(shape: XmlNode, around: Surroundings, models: readonly (XmlNode | undefined)[]) {
  const body = shape.at('txBody')
  const holder = placeholderOf(shape)
  const kind = holder && kindOf(holder)
  const styles = around.master?.root.at('txStyles')
  const usual =
    kind === 'title'
      ? styles?.at('titleStyle')
      : kind === 'body'
        ? styles?.at('bodyStyle')
        : styles?.at('otherStyle')
  const sources = [
    around.defaults,
    usual,
    ...models.toReversed().map((model) => model?.at('txBody', 'lstStyle')),
    body?.at('lstStyle'),
  ]
  const lookAt = (level: number): ParagraphLook =>
    Object.assign(
      {},
      ...sources.map((source) => paragraphLook(source?.at(`lvl${level}pPr`), around)),
    )
  const shrink = (body?.at('bodyPr', 'normAutofit')?.number('fontScale') ?? 100_000) / 100_000
  const paragraphs = (body?.all('p') ?? []).map((paragraph) => {
    const own = paragraph.at('pPr')
    const look = { ...lookAt((own?.number('lvl') ?? 0) + 1), ...paragraphLook(own, around) }
    const runs = paragraph.children.flatMap((node) => {
      if (node.name === 'br') return [{ text: '\n', look }]
      if (node.name !== 'r' && node.name !== 'fld') return []
      return [
        { text: node.at('t')?.text ?? '', look: { ...look, ...runLook(node.at('rPr'), around) } },
      ]
    })
    return { look, runs, level: own?.number('lvl') ?? 0 }
  })
  const text = paragraphs
    .map(
      ({ runs, level }) => '    '.repeat(Math.min(4, level)) + runs.map((run) => run.text).join(''),
    )
    .join('\n')
  const runs = paragraphs.flatMap((paragraph) => paragraph.runs)
  const longest = runs.toSorted((a, b) => b.text.length - a.text.length)[0]
  const most: ParagraphLook = longest?.look ?? paragraphs[0]?.look ?? lookAt(1)
  const isMixed = runs.some(
    ({ text: words, look: own }) =>
      words.trim() &&
      (own.isBold !== most.isBold ||
        own.isItalic !== most.isItalic ||
        own.isUnderlined !== most.isUnderlined ||
        own.color !== most.color ||
        stepsTo(own.size, most.size) !== 0),
  )
  const lists = paragraphs.filter((paragraph) => paragraph.runs.length > 0)
  const bullet = lists[0]?.look.bullet
  const isList =
    bullet !== undefined && bullet !== 'none' && lists.every((each) => each.look.bullet === bullet)
  const hasMarks = isMixed && !isList
  // A mark makes some words bold, and none makes them plain again.
  const isAll = (key: 'isBold' | 'isItalic' | 'isUnderlined') =>
    runs.every((run) => run.look[key] || !run.text.trim())
  const look: ParagraphLook = hasMarks
    ? {
        ...most,
        isBold: isAll('isBold'),
        isItalic: isAll('isItalic'),
        isUnderlined: isAll('isUnderlined'),
      }
    : most
  const html = hasMarks
    ? paragraphs
        .map((paragraph) =>
          paragraph.runs
            .map(({ text: words, look: own }) => {
              let marked = escapeHtml(words).replaceAll('\n', '<br>')
              // The whole text already has what most of it has.
              if (own.isBold && !look.isBold) marked = `<b>${marked}</b>`
              if (own.isItalic && !look.isItalic) marked = `<i>${marked}</i>`
              if (own.isUnderlined && !look.isUnderlined) marked = `<u>${marked}</u>`
              if (own.color && own.color !== look.color)
                marked = `<font color="${own.color.slice(0, 7)}">${marked}</font>`
              return inSteps(marked, stepsTo(own.size, look.size))
            })
            .join(''),
        )
        .join('<br>')
    : undefined
  return {
    text,
    html,
    look,
    kind,
    listType: isList ? bullet : undefined,
    shrink,
    paragraphs: paragraphs.map(({ runs: some }) => some.map((run) => run.text).join('')),
  }
}

/** How much larger letters are than the rest, in steps of `<big>`, or smaller, in those of `<small>`. */
function stepsTo(own = 18, most = 18): number {
  const share = own / most
  return (
    Math.round(share > 1 ? Math.log(share) / Math.log(1.2) : -Math.log(share) / Math.log(0.8)) || 0
  )
}

function inSteps(marked: string, steps: number): string {
  const name = steps > 0 ? 'big' : 'small'
  const count = Math.min(12, Math.abs(steps))
  return `<${name}>`.repeat(count) + marked + `</${name}>`.repeat(count)
}

interface Frame {
  /** From the file's units within a group to those of the slide. */
  place: (box: Placed) => Placed
}

const whole = (value: number) => Math.round(value)

function elementOf(
  type: string,
  box: Placed & { rotation?: number },
  frame: Frame,
  content: Values,
  style: Values,
): ReadElement {
  const { x, y, width, height } = frame.place(box)
  return {
    type,
    x: whole(x),
    y: whole(y),
    width: Math.max(1, whole(width)),
    height: Math.max(1, whole(height)),
    rotation: Math.round((((box.rotation ?? 0) % 360) + 360) % 360),
    locked: false,
    content,
    style,
  }
}

/** The height of a line, in which the room between paragraphs is shared out among all lines. */
function lineHeightOf({ look, paragraphs }: ReturnType<typeof readText>, letters: number): number {
  const { gap, size = 18, lineHeight = 1 } = look
  const between = !gap ? 0 : 'points' in gap ? gap.points / size : gap.share
  // A letter is about half as wide as it is high.
  const lines = paragraphs.reduce(
    (sum, { length }) => sum + Math.max(1, Math.ceil((length * 0.5) / Math.max(1, letters))),
    0,
  )
  const share = lines > 1 ? (between * (paragraphs.length - 1)) / (lines - 1) : 0
  return Math.round((lineHeight * 1.2 + Math.min(1.5, share)) * 100) / 100
}

/** The shadow that a shape throws. */
function shadowOf(properties: XmlNode | undefined, { scheme, reading }: Surroundings): Values {
  const shadow = properties?.at('effectLst', 'outerShdw')
  const color = readColor(shadow, scheme)
  if (!shadow || !color) return {}
  const angle = ((shadow.number('dir') ?? 0) / 60_000 / 180) * Math.PI
  const far = (shadow.number('dist') ?? 0) * reading.scale
  const [x, y] = [whole(far * Math.cos(angle)), whole(far * Math.sin(angle))]
  const blur = whole((shadow.number('blurRad') ?? 0) * reading.scale)
  return { boxShadow: `${x}px ${y}px ${blur}px ${color}`, shadowEnabled: true }
}

const verticals: Record<string, string> = { t: 'top', ctr: 'middle', b: 'bottom' }

function readShape(
  shape: XmlNode,
  around: Surroundings,
  frame: Frame,
  isGround: boolean,
): ReadElement[] {
  const holder = placeholderOf(shape)
  // A master's placeholders show where texts will stand, and are never seen.
  if (isGround && holder) return []
  const models = holder ? [modelOf(around.layout, holder), modelOf(around.master, holder)] : []
  const properties = shape.at('spPr')
  const box = [properties, ...models.map((model) => model?.at('spPr'))]
    .map((each) => boxOf(each?.at('xfrm')))
    .find(Boolean)
  if (!box) return []
  const { scheme, reading } = around
  const unit = reading.scale
  const styleNode = shape.at('style')
  const own = readColor(styleNode?.at('fillRef'), scheme)
  const isStyled = (styleNode?.at('fillRef')?.number('idx') ?? 0) > 0
  const fill =
    [properties, ...models.map((model) => model?.at('spPr'))]
      .map((each) => readFill(each, scheme, own))
      .find((each) => each !== undefined) ?? (isStyled ? own : 'none')
  const picture = properties?.at('blipFill', 'blip')?.attr('r:embed')
  const line = properties?.at('ln')
  const stroke =
    readFill(line, scheme) ??
    ((styleNode?.at('lnRef')?.number('idx') ?? 0) > 0
      ? readColor(styleNode?.at('lnRef'), scheme)
      : undefined)
  const wide =
    stroke && stroke !== 'none' ? Math.max(1, whole((line?.number('w') ?? 9525) * unit)) : 0
  const geometry = properties?.at('prstGeom')?.attr('prst') ?? 'rect'
  const drawn = ownPath(properties?.at('custGeom'))
  const read = readText(shape, around, models)
  const { text, html, look, kind, listType, shrink } = read
  const elements: ReadElement[] = []
  const hasShape = picture || drawn || (fill && fill !== 'none') || wide > 0
  if (picture && around.sheet.links.has(picture)) {
    elements.push(
      elementOf('image', box, frame, { src: mediaMark + around.sheet.links.get(picture) }, {}),
    )
  } else if (hasShape) {
    const size = frame.place(box)
    const named = drawn ? 'freeform' : (shapeNames[geometry] ?? 'rectangle')
    const transform = properties?.at('xfrm')
    // Upside down is a half turn, and a look in the mirror.
    const isUpturned = !drawn && isOn(transform?.attr('flipV'))
    const isMirrored = isOn(transform?.attr('flipH')) !== isUpturned
    const path = drawn ? mirrored(drawn, transform) : isMirrored ? pathInMirror[named] : undefined
    const shapeType =
      geometry === 'line' ? 'line' : path ? 'freeform' : (isMirrored && inMirror[named]) || named
    const adjusted = /(\d+)/.exec(
      properties?.at('prstGeom', 'avLst', 'gd')?.attr('fmla') ?? '',
    )?.[1]
    const round = (Number(adjusted ?? 16_667) / 100_000) * Math.min(size.width, size.height)
    elements.push(
      elementOf(
        'shape',
        isUpturned && geometry !== 'line' ? { ...box, rotation: (box.rotation + 180) % 360 } : box,
        frame,
        { shapeType, ...(path && { freeformPath: path, isClosed: fill !== 'none' }) },
        {
          fill: fill ?? 'none',
          ...(wide > 0 && { borderColor: stroke, borderWidth: wide, ...lineStyle(line) }),
          ...(shapeType === 'rounded-rect' && { borderRadius: whole(round) }),
          ...shadowOf(properties, around),
        },
      ),
    )
  }
  if (text.trim()) {
    const about = [shape, ...models].map((each) => each?.at('txBody', 'bodyPr'))
    const inset = (name: string, usual: number) =>
      (about.map((each) => each?.number(name)).find((each) => each !== undefined) ?? usual) * unit
    const place = frame.place(box)
    const [left, top] = [inset('lIns', 91_440), inset('tIns', 45_720)]
    const anchor = about.map((each) => each?.attr('anchor')).find(Boolean)
    const color =
      look.color ?? readColor(styleNode?.at('fontRef'), scheme) ?? scheme.colors.get('dk1')
    const size = (look.size ?? 18) * 12_700 * unit * shrink
    elements.push(
      elementOf(
        'text',
        { ...box, x: 0, y: 0, width: 0, height: 0 },
        {
          place: () => ({
            x: place.x + left,
            y: place.y + top,
            width: Math.max(10, place.width - left - inset('rIns', 91_440)),
            height: Math.max(10, place.height - top - inset('bIns', 45_720)),
          }),
        },
        {
          text,
          level: kind === 'title' ? 'h2' : 'p',
          ...(html && { html }),
          ...(listType && { listType }),
        },
        {
          fontSize: Math.round(size * 10) / 10,
          fontFamily: look.font ?? around.fonts.minor,
          fontWeight: look.isBold ? 'bold' : 'normal',
          textAlign: look.align ?? 'left',
          verticalAlign: verticals[anchor ?? 't'] ?? 'top',
          color: color ?? '#000000',
          lineHeight: lineHeightOf(read, place.width / size),
          ...(look.isItalic && { fontStyle: 'italic' }),
          ...(look.isUnderlined && { textDecoration: 'underline' }),
          ...(look.capitals && { textTransform: 'uppercase' }),
          ...(look.spacing && {
            letterSpacing: Math.round(look.spacing * 12_700 * unit * 10) / 10,
          }),
          ...(look.outline && {
            textStrokeEnabled: true,
            textStrokeColor: look.outline[0],
            textStrokeWidth: Math.max(1, whole(look.outline[1] * unit)),
          }),
        },
      ),
    )
  } else if (
    holder &&
    !hasShape &&
    (holder.attr('type') === 'pic' || holder.attr('type') === 'obj')
  ) {
    elements.push(elementOf('placeholder', box, frame, { label: 'Add a picture' }, {}))
  }
  return elements
}

function readPicture(shape: XmlNode, around: Surroundings, frame: Frame): ReadElement[] {
  const holder = placeholderOf(shape)
  const models = holder ? [modelOf(around.layout, holder), modelOf(around.master, holder)] : []
  const box = [shape, ...models].map((each) => boxOf(each?.at('spPr', 'xfrm'))).find(Boolean)
  const blip = shape.at('blipFill', 'blip')
  const media = around.sheet.links.get(blip?.attr('r:embed') ?? '')
  if (!box || !media) return []
  const cut = shape.at('blipFill', 'srcRect')
  const share = (name: string) => Math.max(0, (cut?.number(name) ?? 0) / 1000)
  const crop = { left: share('l'), top: share('t'), right: share('r'), bottom: share('b') }
  const isCut = Object.values(crop).some((each) => each > 0)
  const alt = shape.at('nvPicPr', 'cNvPr')?.attr('descr')
  const isRound = shape.at('spPr', 'prstGeom')?.attr('prst') === 'ellipse'
  return [
    elementOf(
      'image',
      box,
      frame,
      { src: mediaMark + media, ...(alt && { alt }), ...(isCut && { crop }) },
      isRound ? { borderRadius: whole(frame.place(box).width / 2) } : {},
    ),
  ]
}

const chartNames: Record<string, string> = {
  barChart: 'bar',
  bar3DChart: 'bar',
  lineChart: 'line',
  line3DChart: 'line',
  areaChart: 'area',
  area3DChart: 'area',
  pieChart: 'pie',
  pie3DChart: 'pie',
  ofPieChart: 'pie',
  doughnutChart: 'donut',
  scatterChart: 'line',
}

const cached = (node: XmlNode | undefined): string[] => {
  // Of categories within categories, the innermost come first.
  const names = ['strCache', 'numCache', 'lvl']
  const cache = names.map((name) => node && [...node.deep(name)][0]).find(Boolean)
  const found: string[] = []
  for (const point of cache?.all('pt') ?? []) {
    const at = point.number('idx') ?? 0
    if (at < 5000) found[at] = point.at('v')?.text ?? ''
  }
  return Array.from(found, (each) => each ?? '')
}

function readFrame(node: XmlNode, around: Surroundings, frame: Frame): ReadElement[] {
  const box = boxOf(node.at('xfrm'))
  const data = node.at('graphic', 'graphicData')
  if (!box || !data) return []
  const { scheme, reading, fonts } = around
  const table = data.at('tbl')
  if (table) {
    let size = 18
    let font = fonts.minor
    const cells = [...table.deep('tcPr')]
    const rows = table.all('tr').map((row) =>
      row.all('tc').flatMap((cell) => {
        if (isOn(cell.attr('hMerge')) || isOn(cell.attr('vMerge'))) return []
        const paragraphs = cell.at('txBody')?.all('p') ?? []
        const run = paragraphs.flatMap((paragraph) => paragraph.all('r'))[0]?.at('rPr')
        const look = runLook(run, around)
        if (look.size) size = look.size
        if (look.font) font = look.font
        const fill = readFill(cell.at('tcPr'), scheme)
        const text = paragraphs
          .map((paragraph) => [...paragraph.deep('t')].map((each) => each.text).join(''))
          .join('\n')
        const [colSpan, rowSpan] = [cell.number('gridSpan') ?? 1, cell.number('rowSpan') ?? 1]
        return [
          {
            text,
            ...(fill && fill !== 'none' && { fill }),
            ...(look.color && { color: look.color }),
            ...(look.isBold && { bold: true }),
            ...(colSpan > 1 && { colSpan }),
            ...(rowSpan > 1 && { rowSpan }),
          },
        ]
      }),
    )
    const inset = cells[0]?.number('marT')
    const hasHeader = isOn(table.at('tblPr')?.attr('firstRow'))
    const style = {
      headerBg: scheme.colors.get('accent1') ?? '#4472C4',
      borderColor:
        cells.map((cell) => readFill(cell.at('lnB'), scheme)).find((fill) => fill?.[0] === '#') ??
        '#CBD5E1',
      cellPadding: inset === undefined ? 10 : Math.max(4, whole(inset * reading.scale)),
      fontSize: Math.round(size * 12_700 * reading.scale),
      fontFamily: font,
      color: scheme.colors.get('dk1') ?? '#000000',
    }
    return [elementOf('table', box, frame, { rows, headerRow: hasHeader }, style)]
  }
  const link = data.at('chart')?.attr('r:id')
  const chart = readXml(reading.files.get(around.sheet.links.get(link ?? '') ?? ''))
  const plot = chart?.at('chart', 'plotArea')
  const drawn = plot?.children.find(({ name }) => chartNames[name])
  if (!drawn) return []
  const series = drawn.all('ser')
  const labels = cached(series[0]?.at('cat') ?? series[0]?.at('xVal'))
  const values = series.map((each) => cached(each.at('val') ?? each.at('yVal')).map(Number))
  const count = Math.max(labels.length, ...values.map(({ length }) => length))
  const datasets = series.map((each, i) => ({
    label: cached(each.at('tx'))[0] || `Series ${i + 1}`,
    values: Array.from({ length: count }, (_, at) => values[i]![at] || 0),
    color: readFill(each.at('spPr'), scheme) ?? scheme.colors.get(`accent${(i % 6) + 1}`),
  }))
  const names = Array.from({ length: count }, (_, i) => labels[i] ?? `${i + 1}`)
  const axis = plot?.at('catAx') ?? plot?.at('dateAx')
  const written = [axis, chart].map((each) => each?.at('txPr', 'p', 'pPr', 'defRPr')).find(Boolean)
  const { size, color, font } = runLook(written, around)
  const style = {
    fontSize: size ? whole(size * 12_700 * reading.scale) : 22,
    ...(color && { color }),
    ...(font && { fontFamily: font }),
  }
  return [
    elementOf(
      'chart',
      box,
      frame,
      { chartType: chartNames[drawn.name], data: { labels: names, datasets } },
      style,
    ),
  ]
}

function readLine(shape: XmlNode, around: Surroundings, frame: Frame): ReadElement[] {
  const transform = shape.at('spPr', 'xfrm')
  const box = boxOf(transform)
  if (!box) return []
  const line = shape.at('spPr', 'ln')
  const color =
    readFill(line, around.scheme) ??
    readColor(shape.at('style', 'lnRef'), around.scheme) ??
    '#64748b'
  const width = Math.max(1, Math.round((line?.number('w') ?? 9525) * around.reading.scale))
  const preset = shape.at('spPr', 'prstGeom')
  const geometry = preset?.attr('prst') ?? 'line'
  const bend = /-?\d+/.exec(preset?.at('avLst', 'gd')?.attr('fmla') ?? '')?.[0]
  const content = {
    shapeType: 'freeform',
    freeformPath: mirrored(linePath(geometry, Number(bend ?? 50_000) / 1000), transform),
    isClosed: false,
  }
  const style = {
    fill: 'none',
    borderColor: color,
    borderWidth: width,
    ...lineStyle(line),
  }
  const held = shape.at('nvCxnSpPr', 'cNvCxnSpPr')
  const [from, to] = ['stCxn', 'endCxn'].map((end) => held?.at(end)?.attr('id'))
  const lineType = geometry.startsWith('bent')
    ? 'elbow'
    : geometry.startsWith('curved')
      ? 'curved'
      : 'straight'
  return [
    {
      ...elementOf('shape', box, frame, content, style),
      ...(from && to && { joins: { from, to, lineType } }),
    },
  ]
}

function readTree(
  tree: XmlNode | undefined,
  around: Surroundings,
  frame: Frame,
  isGround: boolean,
): ReadElement[] {
  return (tree?.children ?? []).flatMap((node): ReadElement[] => {
    const facts = node.children[0]?.at('cNvPr')
    // Somebody made it invisible, and didn't mean to show it here.
    if (isOn(facts?.attr('hidden'))) return []
    const keyed = ([first, ...others]: ReadElement[]) =>
      first ? [{ ...first, key: facts?.attr('id') }, ...others] : []
    switch (node.name) {
      case 'sp':
        return isLineName(node.at('spPr', 'prstGeom')?.attr('prst'))
          ? readLine(node, around, frame)
          : keyed(readShape(node, around, frame, isGround))
      case 'pic':
        return keyed(readPicture(node, around, frame))
      case 'graphicFrame':
        return keyed(readFrame(node, around, frame))
      case 'cxnSp':
        return readLine(node, around, frame)
      case 'grpSp': {
        const transform = node.at('grpSpPr', 'xfrm')
        const box = boxOf(transform)
        const [from, size] = [transform?.at('chOff'), transform?.at('chExt')]
        if (!box) return readTree(node, around, frame, isGround)
        const [sx, sy] = [
          box.width / (size?.number('cx') || box.width || 1),
          box.height / (size?.number('cy') || box.height || 1),
        ]
        const [ox, oy] = [from?.number('x') ?? 0, from?.number('y') ?? 0]
        const within: Frame = {
          place: (inner) =>
            frame.place({
              x: box.x + (inner.x - ox) * sx,
              y: box.y + (inner.y - oy) * sy,
              width: inner.width * sx,
              height: inner.height * sy,
            }),
        }
        return readTree(node, around, within, isGround)
      }
      // What newer programs draw stands beside a form that older ones know.
      case 'AlternateContent':
        return readTree(node.at('Fallback') ?? node.at('Choice'), around, frame, isGround)
      default:
        return []
    }
  })
}

function backgroundOf(sheet: Sheet | undefined, scheme: ColorScheme): ReadBackground | undefined {
  const holder = sheet?.root.at('cSld', 'bg')
  const picture = holder?.at('bgPr', 'blipFill', 'blip')?.attr('r:embed')
  const media = picture && sheet!.links.get(picture)
  if (media) return { type: 'image', value: mediaMark + media }
  const fill = readFill(holder?.at('bgPr'), scheme) ?? readColor(holder?.at('bgRef'), scheme)
  if (!fill || fill === 'none') return undefined
  return { type: fill.includes('gradient') ? 'gradient' : 'solid', value: fill }
}

function surroundingsOf(
  reading: Reading,
  sheet: Sheet,
  layout: Sheet | undefined,
  defaults?: XmlNode,
): Surroundings {
  const master = sheetOf(
    reading,
    layout?.links.get('type slideMaster') ?? sheet.links.get('type slideMaster'),
  )
  const theme = readXml(reading.files.get(master?.links.get('type theme') ?? ''))?.at(
    'themeElements',
  )
  const none: ColorScheme = { colors: new Map(), map: new Map() }
  const colors = new Map(
    (theme?.at('clrScheme')?.children ?? []).map((each) => [
      each.name,
      readColor(each, none) ?? '#000000',
    ]),
  )
  const mapped = master?.root.at('clrMap')
  const names = ['bg1', 'tx1', 'bg2', 'tx2']
  const usual = ['lt1', 'dk1', 'lt2', 'dk2']
  const map = new Map(names.map((name, i) => [name, mapped?.attr(name) ?? usual[i]!]))
  const fontOf = (kind: string) =>
    theme?.at('fontScheme', kind, 'latin')?.attr('typeface') || 'Carlito'
  return {
    reading,
    sheet,
    layout,
    master,
    scheme: { colors, map },
    fonts: { major: fontOf('majorFont'), minor: fontOf('minorFont') },
    defaults,
  }
}

/** Fonts that others have, by one of ours that is as wide. */
const likeOurs: Record<string, string> = {
  Calibri: 'Carlito',
  'Calibri Light': 'Carlito',
  Arial: 'Inter',
  Helvetica: 'Inter',
  Consolas: 'IBM Plex Mono',
}
const inOurFonts = (elements: ReadElement[]): ReadElement[] =>
  elements.map((element) => {
    const font = likeOurs[String(element.style.fontFamily)]
    return font ? { ...element, style: { ...element.style, fontFamily: font } } : element
  })

const themeColors = { primary: 'accent1', secondary: 'dk2', accent: 'accent2' }

function themeOf({ scheme: { colors, map }, fonts }: Surroundings): ReadTheme {
  const names = { ...themeColors, background: map.get('bg1')!, text: map.get('tx1')! }
  const found = Object.entries(names).map(([name, stored]) => [name, colors.get(stored)])
  const ours = (name: string) => likeOurs[name] ?? name
  return {
    colors: Object.fromEntries(found.filter(([, color]) => color)),
    fonts: { heading: ours(fonts.major), body: ours(fonts.minor) },
  }
}

/** A PowerPoint file as slides. Throws for what is none, or would unpack to more than fits. */
export function readPptx(bytes: Uint8Array): ReadDeck {
  const isText = (name: string) =>
    /\.(?:xml|rels)$/.test(name) && !/^ppt\/(?:embeddings|revisionInfo|changesInfos)/.test(name)
  let files: Map<string, Uint8Array>
  try {
    files = readZip(bytes, isText, mostText)
  } catch (error) {
    if ((error as Error).message.includes('too much')) throw error
    throw new Error('This is no PowerPoint file, or it is damaged.')
  }
  const main = 'ppt/presentation.xml'
  const root = readXml(files.get(main))
  if (!root) throw new Error('This is no PowerPoint file, or it is damaged.')
  const size = root.at('sldSz')
  const [wide, high] = [size?.number('cx') || 12_192_000, size?.number('cy') || 6_858_000]
  // Slides of another shape stand in the middle of ours.
  const scale = Math.min(1920 / wide, 1080 / high)
  const [left, top] = [(1920 - wide * scale) / 2, (1080 - high * scale) / 2]
  const frame: Frame = {
    place: ({ x, y, width, height }) => ({
      x: left + x * scale,
      y: top + y * scale,
      width: width * scale,
      height: height * scale,
    }),
  }
  const reading: Reading = { files, sheets: new Map(), scale }
  const links = linksOf(reading, main)
  const defaults = root.at('defaultTextStyle')
  const names = (root.at('sldIdLst')?.all('sldId') ?? []).flatMap(
    (each) => links.get(each.attr('r:id') ?? '') ?? [],
  )
  if (names.length > mostSlides)
    throw new Error(`This file has too many slides: ${mostSlides} at most.`)
  const grounds: Record<string, ReadGround> = {}
  let theme: ReadTheme | undefined
  const slides = names.flatMap((name): ReadSlide[] => {
    const sheet = sheetOf(reading, name)
    if (!sheet || sheet.root.attr('show') === '0') return []
    const layout = sheetOf(reading, sheet.links.get('type slideLayout'))
    const around = surroundingsOf(reading, sheet, layout, defaults)
    const { master, scheme } = around
    theme ??= themeOf(around)
    const ground = layout?.name ?? master?.name
    if (ground && !grounds[ground]) {
      const isMasterSeen = layout?.root.attr('showMasterSp') !== '0'
      const drawnBy = (each: Sheet | undefined) =>
        each ? readTree(treeOf(each), { ...around, sheet: each }, frame, true) : []
      grounds[ground] = {
        elements: inOurFonts([...(isMasterSeen ? drawnBy(master) : []), ...drawnBy(layout)]),
        background: backgroundOf(layout, scheme) ?? backgroundOf(master, scheme),
      }
    }
    const notes = sheetOf(reading, sheet.links.get('type notesSlide'))
    const spoken = treeOf(notes)?.children.find(
      (shape) => placeholderOf(shape)?.attr('type') === 'body',
    )
    const own = backgroundOf(sheet, scheme)
    return [
      {
        elements: withConnectors(inOurFonts(readTree(treeOf(sheet), around, frame, false))),
        notes: (spoken?.at('txBody')?.all('p') ?? [])
          .map((paragraph) => [...paragraph.deep('t')].map((each) => each.text).join(''))
          .join('\n'),
        ...(own && { background: own }),
        ...(ground && sheet.root.attr('showMasterSp') !== '0' && { ground }),
      },
    ]
  })
  const title = readXml(files.get('docProps/core.xml'))?.at('title')?.text.trim()
  const shown = { x: left, y: top, width: wide * scale, height: high * scale }
  return { ...(title && { title }), slides, grounds, theme, frame: shown }
}
