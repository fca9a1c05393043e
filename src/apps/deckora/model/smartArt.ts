/*
 * Turns a list of labelled items into a diagram of ordinary slide elements. The layout for the
 * chosen kind works out each place in the diagram's own coordinates and may name colours by tokens
 * such as $primary. resolveThemeTokens then puts a theme's colours in for those names, and
 * generateSmartArt runs both steps and gives out ids. The items themselves come from built-in
 * defaults, comma-separated text, the shapes of a ready diagram or stored data.
 */
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { NewElement, SlideElement, Values } from './slide.ts'
import { buildThemeTokens, type DeckTheme, defaultTheme, withTexts } from './theme.ts'

/**
 * The one list of kinds: the type below is derived from it, and readDataSource checks stored data
 * against it. A new kind also needs an entry in layouts, which the Record type enforces.
 */
export const smartArtKinds = [
  'list',
  'process',
  'funnel',
  'timeline',
  'cycle',
  'hierarchy',
  'matrix',
] as const
export type SmartArtKind = (typeof smartArtKinds)[number]

export interface SmartArtItem {
  label: string
  color?: string
  value?: number
  date?: string
  /**
   * Drawn by the hierarchy layout only, and there just for the first item, one level down.
   */
  children?: readonly SmartArtItem[]
}

export interface SmartArtDataSource {
  type: SmartArtKind
  items: readonly SmartArtItem[]
}

export interface Diagram {
  width: number
  height: number
  elements: readonly NewElement[]
}

export const smartArtPalette = [
  '#3B82F6',
  '#8B5CF6',
  '#0D9488',
  '#D97706',
  '#DB2777',
  '#4F46E5',
  '#059669',
  '#DC2626',
]
/**
 * An empty colour counts as none. The palette starts again after its eighth colour, so item 8,
 * counted from 0, gets the first one.
 */
const colorOf = ({ color }: SmartArtItem, i: number) =>
  color || smartArtPalette[i % smartArtPalette.length]!

type Place = readonly [x: number, y: number, width: number, height: number]

const piece = (type: string, [x, y, width, height]: Place, content: Values, style: Values) => ({
  type,
  x,
  y,
  width,
  height,
  rotation: 0,
  locked: false,
  content,
  style,
})
/**
 * The fill may be a plain colour or a token name. Without a radius the style has no borderRadius
 * key at all, rather than one that is undefined.
 */
export const artShape = (
  place: Place,
  fill: string,
  borderRadius?: number,
  shapeType = 'rounded-rect',
): NewElement =>
  piece(
    'shape',
    place,
    { shapeType },
    {
      fill,
      borderColor: 'transparent',
      borderWidth: 0,
      opacity: 1,
      ...(borderRadius !== undefined && { borderRadius }),
    },
  )
/**
 * The place is the box in which the text is centred both ways, not the point where it starts.
 * White is the usual colour because most labels lie on a filled shape.
 */
export const artText = (
  place: Place,
  text: string,
  fontSize: number,
  color = '#ffffff',
  fontWeight = 'bold',
): NewElement =>
  piece(
    'text',
    place,
    { text, level: 'p' },
    { fontSize, fontWeight, textAlign: 'center', verticalAlign: 'middle', color },
  )

/**
 * Expects at least one item. layOutSmartArt keeps empty lists away, for which a list would be -20
 * high and a hierarchy would have no root to read.
 */
type Layout = (items: readonly SmartArtItem[]) => Diagram

const layouts: Record<SmartArtKind, Layout> = {
  // Rows are 130 apart, 110 for the box and 20 for the gap. The gap after the last row is taken
  // off again, so three items are 370 high.
  list: (items) => ({
    width: 500,
    height: 130 * items.length - 20,
    elements: items.flatMap((item, i) => [
      artShape([0, 130 * i, 500, 110], colorOf(item, i), 12),
      artText([20, 130 * i + 30, 460, 50], item.label, 24, '$textOnPrimary'),
    ]),
  }),
  // Steps are 280 apart: a box of 200 and a gap of 80, in which a chevron of 60 has 10 free on
  // either side. The last step has no chevron, so three steps are 760 wide.
  process: (items) => ({
    width: 200 * items.length + 80 * (items.length - 1),
    height: 160,
    elements: items.flatMap((item, i) => [
      artShape([280 * i, 0, 200, 160], colorOf(item, i), 12),
      artText([280 * i + 10, 55, 180, 50], item.label, 22),
      ...(i < items.length - 1
        ? [artShape([280 * i + 210, 50, 60, 60], '$muted', undefined, 'chevron')]
        : []),
    ]),
  }),
  funnel: (items) => ({
    width: 700,
    height: 110 * items.length - 10,
    elements: items.flatMap((item, i) => {
      // The width goes by the item's position and not by its value. Four items get 700, 595, 490
      // and 385, and the division by the item count keeps the last one wider than 40 percent of
      // the first.
      const width = Math.round(700 * (1 - (0.6 * i) / items.length))
      const x = Math.round((700 - width) / 2)
      const wide = width - 20
      return [
        artShape([x, 110 * i, width, 100], colorOf(item, i), 8),
        artText([x + 10, 110 * i + 20, wide, 30], item.label, 20),
        ...(item.value === undefined
          ? []
          : [artText([x + 10, 110 * i + 50, wide, 30], `${item.value}`, 16, '#ffffff', 'normal')]),
      ]
    }),
  }),
  timeline(items) {
    const width = 220 * (items.length - 1) + 80
    return {
      width,
      height: 250,
      elements: [
        artShape([0, 115, width, 6], '$connector', undefined, 'rectangle'),
        ...items.flatMap((item, i) => {
          // Points are 220 apart, the first 40 from the left. The circle's centre, 100 + 18, is at
          // the same height as the line's, 115 + 3.
          const middle = 40 + 220 * i
          const { date, label, value } = item
          return [
            artShape([middle - 18, 100, 36, 36], colorOf(item, i), undefined, 'circle'),
            artText([middle - 70, 20, 140, 70], date ? `${date}\n${label}` : label, 16, '$text'),
            ...(value === undefined
              ? []
              : [artText([middle - 70, 155, 140, 60], `${value}`, 14, '$textLight', 'normal')]),
          ]
        }),
      ],
    }
  },
  cycle: (items) => ({
    width: 500,
    height: 500,
    elements: items.flatMap((item, i) => {
      // A quarter turn is taken off so that the first item stands at the top. As y grows
      // downwards, the others follow clockwise. Item 0 is centred on (250, 70), which puts the
      // corner of its box at (150, 10).
      const angle = (2 * Math.PI * i) / items.length - Math.PI / 2
      const x = Math.round(250 + 180 * Math.cos(angle) - 100)
      const y = Math.round(250 + 180 * Math.sin(angle) - 60)
      return [
        artShape([x, y, 200, 120], colorOf(item, i), 60),
        artText([x + 10, y + 35, 180, 50], item.label, 20),
      ]
    }),
  }),
  hierarchy([root, ...others]) {
    // The root's own children win, even an empty list of them. Only a root without that field
    // takes the remaining items as its children, so a flat list can be drawn as a tree too.
    const children = root!.children ?? others
    // Children are 260 apart and 220 wide: three need 260 * 3 - 40 = 740, and the root then starts
    // at x = 260. The minimum of 220 is the width of the root's box.
    const width = Math.max(220, 260 * Math.max(1, children.length) - 40)
    const x = (width - 220) / 2
    const line = (place: Place) => artShape(place, '$connector', undefined, 'rectangle')
    // The connecting lines are thin rectangles. The crossbar runs from the middle of the first
    // child, x = 110, to the middle of the last, and is left out for a single child, where its
    // length would be 0.
    return {
      width,
      height: 280,
      elements: [
        artShape([x, 0, 220, 100], '$primary', 12),
        artText([x + 10, 25, 200, 50], root!.label, 22),
        line([width / 2 - 2, 100, 4, 80]),
        ...(children.length > 1 ? [line([110, 140, 260 * (children.length - 1), 4])] : []),
        ...children.flatMap((child, j) => [
          line([260 * j + 108, 140, 4, 40]),
          artShape([260 * j, 180, 220, 100], colorOf(child, j + 1), 12),
          artText([260 * j + 10, 205, 200, 50], child.label, 18),
        ]),
      ],
    }
  },
  matrix(items) {
    // There is room for four, and items after that are not drawn. Three items still take two rows,
    // 600 high, while one or two take a single row of 290.
    const some = items.slice(0, 4)
    const rows = Math.ceil(some.length / 2)
    return {
      width: 600,
      height: 290 * rows + 20 * (rows - 1),
      elements: some.flatMap((item, i) => {
        const [x, y] = [310 * (i % 2), 310 * Math.floor(i / 2)]
        return [
          artShape([x, y, 290, 290], colorOf(item, i), 12),
          artText([x + 20, y + 120, 250, 50], item.label, 18),
        ]
      }),
    }
  },
}

/** A diagram before it has a deck's colours. */
export function layOutSmartArt({ type, items }: SmartArtDataSource): Diagram {
  if (items.length === 0) return { width: 0, height: 0, elements: [] }
  // Data can carry a type that has no layout in spite of its declared type, and is then drawn as a
  // list.
  return (layouts[type] ?? layouts.list)(items)
}

/** The elements with a theme's colours in place of their names. */
export function resolveThemeTokens(
  { elements }: { elements: readonly NewElement[] },
  theme: DeckTheme,
): NewElement[] {
  const tokens = buildThemeTokens(theme)
  const { body } = theme.fonts
  // Only the style is searched, so a label that reads "$text" stays as written. Values that are no
  // token, such as "center" or a hex colour, pass through. The body font is added only where it
  // differs from the default one, and a font in the element's own style wins over it.
  return elements.map((element) => ({
    ...element,
    style: {
      ...(element.type === 'text' && body !== defaultTheme.fonts.body && { fontFamily: body }),
      ...(withTexts(element.style, (text) => tokens[text] ?? text) as Values),
    },
  }))
}

/**
 * The ids are new on each call, so a diagram generated again from the same source shares none with
 * the earlier one.
 */
export function generateSmartArt(source: SmartArtDataSource, theme: DeckTheme) {
  const diagram = layOutSmartArt(source)
  const elements = resolveThemeTokens(diagram, theme).map(
    (element): SlideElement => ({ ...element, id: crypto.randomUUID() }),
  )
  return { elements, width: diagram.width, height: diagram.height }
}

const named = (...labels: string[]): SmartArtItem[] => labels.map((label) => ({ label }))

export function defaultSmartArtItems(kind: string): SmartArtItem[] {
  switch (kind) {
    case 'list':
      return named('Item One', 'Item Two', 'Item Three')
    case 'process':
      return named('Step 1', 'Step 2', 'Step 3')
    case 'funnel':
      return [
        { label: 'Leads', value: 1000 },
        { label: 'Qualified', value: 500 },
        { label: 'Proposals', value: 200 },
        { label: 'Closed', value: 50 },
      ]
    case 'timeline':
      return ['Kickoff', 'Design', 'Build', 'Launch'].map((label, i) => ({
        label,
        date: `Q${i + 1} 2025`,
      }))
    case 'cycle':
      return named('Plan', 'Do', 'Check', 'Act')
    case 'hierarchy':
      return [{ label: 'CEO', children: named('Engineering', 'Marketing', 'Sales') }]
    case 'matrix':
      // Gives the two cells of high impact first, then the two of low. In the matrix layout impact
      // thus goes by row and effort by column.
      return ['High', 'Low'].flatMap((impact) =>
        named(`${impact} Impact\nLow Effort`, `${impact} Impact\nHigh Effort`),
      )
    default:
      return named('Item 1', 'Item 2', 'Item 3')
  }
}

interface ChartPerson {
  label: string
  children: ChartPerson[]
}

/**
 * Who reports to whom, from comma-separated text. Two people of one name are two people; whoever reports to a name that
 * several have is put below the first of them, and a circle is cut where it closes.
 */
export function parseOrgChartCsv(text: string): SmartArtItem[] {
  // The first line holds the titles. Trimming the cells also removes the carriage return that
  // Windows line ends leave behind.
  const [head, ...lines] = text
    .trim()
    .split('\n')
    .map((line) => line.split(',').map((cell) => cell.trim()))
  if (!head || lines.length === 0) return []
  const titles = head.map((cell) => cell.toLowerCase())
  const nameAt = titles.findIndex((title) => title.includes('name'))
  // Without such a column this is -1, each manager below reads as empty, and everybody ends up at
  // the top level.
  const managerAt = titles.findIndex((title) => /manager|parent|reports/.test(title))
  if (nameAt < 0) return lines.map(([first]) => ({ label: first || 'Unnamed' }))
  const people = lines.map((line) => ({
    person: { label: line[nameAt] || 'Unnamed', children: [] } as ChartPerson,
    manager: line[managerAt] ?? '',
  }))
  const byName = new Map<string, ChartPerson>()
  for (const { person } of people) {
    if (!byName.has(person.label)) byName.set(person.label, person)
  }
  // Keyed by the person object and not by name, so that namesakes keep separate places in the
  // tree.
  const above = new Map<ChartPerson, ChartPerson>()
  // Climbs from the other person to the top and starts with that person, so somebody who reports
  // to themselves is caught as well. The climb ends because no link that closes a circle is ever
  // stored.
  const isAbove = (one: ChartPerson, other: ChartPerson) => {
    for (let at: ChartPerson | undefined = other; at; at = above.get(at))
      if (at === one) return true
    return false
  }
  // Returns only those without a usable boss; the rest are reached through their boss's children.
  // With the rows "A,B" and "B,A", A goes below B first. B is then found above A and stays at the
  // top.
  return people.flatMap(({ person, manager }) => {
    const boss = manager ? byName.get(manager) : undefined
    if (!boss || isAbove(person, boss)) return [person]
    above.set(person, boss)
    boss.children.push(person)
    return []
  })
}

/** What a ready diagram says, for whoever goes on with data. */
export function smartArtItemsFromTemplate({
  elements,
}: {
  elements: readonly NewElement[]
}): SmartArtItem[] {
  const texts = elements.filter(({ type }) => type === 'text')
  // Shapes of 8 or less in either direction are passed over, which leaves out connecting lines.
  // Numbers in fallback labels count the shapes that remain.
  return elements
    .filter(({ type, width = 0, height = 0 }) => type === 'shape' && width > 8 && height > 8)
    .map(({ x, y, width, height }, i) => {
      // A text belongs to a shape if its centre lies within it, edges included. The first match in
      // element order is taken, so one text can name several overlapping shapes.
      const found = texts.find((text) => {
        const [cx, cy] = [
          (text.x || 0) + (text.width || 0) / 2,
          (text.y || 0) + (text.height || 0) / 2,
        ]
        return cx >= x && cx <= x + width && cy >= y && cy <= y + height
      })
      return { label: readText(found?.content.text, '') || `Item ${i + 1}` }
    })
}

function readItem(value: unknown): SmartArtItem {
  const { label, color, value: figure, date, children } = readObject(value)
  // Fields of the wrong type are dropped rather than converted: a value of "5" in quotes is left
  // out. Children are read by the same rules at every depth.
  return {
    label: readText(label, ''),
    ...(typeof color === 'string' && color && { color }),
    ...(typeof figure === 'number' && { value: readNumber(figure, 0) }),
    ...(typeof date === 'string' && date && { date }),
    ...(Array.isArray(children) && { children: children.map(readItem) }),
  }
}

/** The data of a stored group, if it has any. */
export function readDataSource(value: unknown): SmartArtDataSource | undefined {
  if (!isObject(value)) return undefined
  // An unknown kind becomes a list, so the stored items are still read.
  const type = smartArtKinds.find((kind) => kind === value.type) ?? 'list'
  return { type, items: readList(value.items).map(readItem) }
}
