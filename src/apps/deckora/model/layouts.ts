/*
 * Holds the ready slide arrangements and proposes which of them a deck could use next. The
 * arrangements are built once, when the module loads, from the element makers and the colours of
 * the default theme. Looking one up goes by id, and the proposals use the same lookup: rules are
 * tried in order of rank against the element types found in the deck, and the list of arrangements
 * fills what the rules leave open.
 */
import {
  makeChartElement as chart,
  makeCodeElement as code,
  makeIconElement as icon,
  makePlaceholderElement as placeholder,
  makeShapeElement as shape,
  makeTableElement as table,
  makeTextElement as text,
} from './factories.ts'
import type { NewElement, SlideElement, Values } from './slide.ts'
import { buildThemeTokens, defaultTheme } from './theme.ts'

/**
 * The elements are shared by whoever asks for the layout, so copy them before changing anything.
 */
export interface SlideLayout {
  id: string
  name: string
  elements: readonly NewElement[]
}

const { primary, accent, text: ink } = defaultTheme.colors
/**
 * The paler text colour is no field of the theme's colours but comes out of its tokens, hence the
 * assertion that it is there.
 */
const quiet = buildThemeTokens(defaultTheme).$textLight!
/** Figures and cells that a hall can read. */
const large = (element: NewElement, style: Values): NewElement => ({
  ...element,
  style: { ...element.style, ...style },
})
/** As on the slides of templates, which stand beside these. */
const heading = (words: string) => [
  shape(140, 82, 96, 8, accent, { borderRadius: 4 }),
  large(text(140, 104, 1640, 96, words, 60, { level: 'h2', bold: true }), {
    verticalAlign: 'middle',
  }),
]
/**
 * Running text in the paler colour, at 36. Only its box and words differ from layout to layout.
 */
const body = (x: number, y: number, width: number, height: number, words: string) =>
  text(x, y, width, height, words, 36, { color: quiet })

/** Ready arrangements, in the colours of the usual theme; a slide takes those of its deck. */
export const slideLayouts: readonly SlideLayout[] = [
  { id: 'blank', name: 'Blank', elements: [] },
  {
    id: 'title',
    name: 'Title',
    elements: [
      shape(140, 340, 120, 10, primary, { borderRadius: 5 }),
      text(140, 380, 1640, 130, 'Presentation title', 96, { level: 'h1', bold: true }),
      body(140, 540, 1640, 60, 'Who speaks, and when'),
    ],
  },
  {
    id: 'title-content',
    name: 'Title and content',
    elements: [...heading('Slide title'), body(140, 240, 1640, 700, 'What you want to say')],
  },
  {
    id: 'two-column',
    name: 'Two columns',
    elements: [
      ...heading('Slide title'),
      text(140, 250, 780, 60, 'First', 40, { bold: true }),
      body(140, 320, 780, 620, 'What belongs here'),
      text(1000, 250, 780, 60, 'Second', 40, { bold: true }),
      body(1000, 320, 780, 620, 'What belongs here'),
    ],
  },
  {
    id: 'section-header',
    name: 'Section',
    elements: [
      shape(0, 0, 40, 1080, primary),
      text(160, 420, 1600, 120, 'Section', 88, { level: 'h1', bold: true }),
      body(160, 570, 1600, 60, 'What comes next'),
    ],
  },
  {
    id: 'image-text',
    name: 'Picture and text',
    elements: [
      placeholder(960, 0, 960, 1080, 'Add a picture'),
      large(text(140, 250, 720, 240, 'Slide title', 72, { level: 'h2', bold: true }), {
        verticalAlign: 'bottom',
      }),
      body(140, 520, 720, 400, 'What the picture shows'),
    ],
  },
  {
    id: 'chart-focus',
    name: 'Chart',
    elements: [
      ...heading('What the figures say'),
      large(
        chart(140, 240, 1080, 720, 'bar', ['Q1', 'Q2', 'Q3', 'Q4'], [24, 38, 45, 62], primary),
        { fontSize: 26, color: quiet },
      ),
      text(1300, 260, 480, 60, 'The point', 42, { bold: true }),
      body(1300, 340, 480, 500, 'Say in one sentence what people should see.'),
    ],
  },
  {
    id: 'table-content',
    name: 'Table',
    elements: [
      ...heading('Slide title'),
      large(
        table(
          140,
          250,
          1640,
          500,
          [
            ['What', 'Today', 'Next year'],
            ['First', '–', '–'],
            ['Second', '–', '–'],
            ['Third', '–', '–'],
          ],
          primary,
        ),
        { fontSize: 34, cellPadding: 20, color: ink },
      ),
    ],
  },
  {
    id: 'icon-grid',
    name: 'Icons',
    elements: [
      ...heading('Slide title'),
      ...['lucide:rocket', 'lucide:shield', 'lucide:users'].flatMap((name, i) => {
        // Columns start at 140, 700 and 1260. With texts 500 wide, 60 stays free between them and
        // the last one ends at 1760.
        const x = 140 + i * 560
        return [
          icon(x, 360, 104, name, primary),
          text(x, 500, 500, 60, ['First', 'Second', 'Third'][i]!, 42, { bold: true }),
          body(x, 574, 500, 340, 'What makes it matter'),
        ]
      }),
    ],
  },
  {
    id: 'comparison',
    name: 'Comparison',
    elements: [
      ...heading('Slide title'),
      shape(140, 250, 790, 700, primary, { borderRadius: 16, opacity: 0.1 }),
      shape(990, 250, 790, 700, accent, { borderRadius: 16, opacity: 0.12 }),
      text(190, 300, 690, 60, 'Before', 42, { bold: true }),
      body(190, 390, 690, 510, 'How it was'),
      text(1040, 300, 690, 60, 'After', 42, { bold: true }),
      body(1040, 390, 690, 510, 'How it is now'),
    ],
  },
  {
    id: 'quote',
    name: 'Quote',
    elements: [
      large(
        text(240, 240, 1440, 340, '“What somebody said that is worth repeating.”', 68, {
          level: 'h2',
          align: 'center',
        }),
        { verticalAlign: 'bottom' },
      ),
      text(240, 630, 1440, 60, 'Name, company', 36, { align: 'center', color: quiet }),
    ],
  },
  {
    id: 'code-slide',
    name: 'Code',
    elements: [
      ...heading('Slide title'),
      large(
        code(140, 240, 1640, 700, "const greeting = 'Hello'\nconsole.log(greeting)", 'javascript'),
        { fontSize: 34, borderRadius: 16 },
      ),
    ],
  },
]
/**
 * Built after the list, so an id used twice there would lead to the later layout.
 */
const byId = new Map(slideLayouts.map((layout) => [layout.id, layout]))
/**
 * An unknown id gives the first layout of the list, which is the blank one. Keep that one in
 * front.
 */
export const layoutOf = (id: string): SlideLayout => byId.get(id) ?? slideLayouts[0]!

export interface LayoutSuggestion {
  layout: SlideLayout
  reason: string
}

/** Three layouts that a deck could use next. */
export function suggestLayouts(
  slides: readonly { elements?: readonly Pick<SlideElement, 'type'>[] }[],
): LayoutSuggestion[] {
  // One list of types for each slide, rather than one for the deck, because columns are judged
  // slide by slide. A slide without elements counts as empty.
  const types = slides.map(({ elements = [] }) => elements.map(({ type }) => type))
  const has = (type: string) => types.some((some) => some.includes(type))
  // Four texts on one slide pass for columns: the two-column layout has five, its heading among
  // them. Two slides with two texts each do not add up.
  const hasColumns = types.some((some) => some.filter((type) => type === 'text').length >= 4)
  const count = slides.length
  // The order is the rank, since the first three that fit win. An empty deck fails the rules for
  // chart, table, comparison, quote and section, which leaves icon-grid, image-text and
  // two-column. The last two entries fit any deck.
  const candidates: [id: string, reason: string, fits: boolean][] = [
    ['chart-focus', 'Add data visualization', !has('chart') && count >= 2],
    ['table-content', 'Compare with a table', !has('table') && count >= 2],
    ['icon-grid', 'Highlight key features', !has('icon')],
    ['image-text', 'Add visual content', !has('placeholder')],
    ['comparison', 'Compare options', count >= 3],
    ['quote', 'Add a testimonial', count >= 4],
    ['section-header', 'Break into sections', count >= 5],
    ['two-column', 'Split content into columns', !hasColumns],
    ['title-content', 'Standard content slide', true],
    ['code-slide', 'Show a code example', true],
  ]
  const found = candidates
    .flatMap(([id, reason, fits]) => {
      // An id that no layout bears drops out here instead of yielding an empty suggestion.
      const layout = byId.get(id)
      return fits && layout ? [{ layout, reason }] : []
    })
    .slice(0, 3)
  // Needed when fewer than three rules fit. A single slide with four texts, an icon and a
  // placeholder gets title-content and code-slide by rule, and then title, the first layout here
  // that is neither blank nor found already.
  const others = slideLayouts
    .filter(({ id }) => id !== 'blank' && !found.some(({ layout }) => layout.id === id))
    .map((layout) => ({ layout, reason: 'Good fit for your deck' }))
  // Suggestions by rule go first, so the general ones only fill up the rest.
  return [...found, ...others].slice(0, 3)
}
