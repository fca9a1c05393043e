/*
 * Holds ready-made cards as plain data, each a list of elements placed in the card's own
 * coordinates, and fills in what a user typed. The helpers at the top build elements and form
 * fields while the module loads, so the list is made once and shared. A field is tied to its text
 * by the element's position in the list, so elements and fields have to be changed together.
 * applyCardFields returns a new card and leaves the shared one as it was, while cardBounds
 * measures a card's extent.
 */
import { boundsOf } from '#lib/shapes/box.ts'
import {
  makeIconElement as icon,
  makeShapeElement as shape,
  makeTextElement as text,
} from '../model/factories.ts'
import type { NewElement } from '../model/slide.ts'
import { defaultTheme } from '../model/theme.ts'

/**
 * One input of the form for a card. It joins a key, under which the typed value is kept, to the
 * element that shows the value.
 */
export interface CardField {
  /**
   * Has to be unique within a card, since applyCardFields looks values up by it. Two fields with
   * the same key would both receive the same text.
   */
  key: string
  label: string
  type: 'text' | 'textarea'
  /**
   * The field helper below leaves this out, so the cards in this module have none.
   */
  placeholder?: string
  /** Which element has the text. */
  elementIndex: number
}

/**
 * The elements are readonly because the same objects are handed out for each use of a card. Change
 * a copy, as applyCardFields does.
 */
export interface CardTemplate {
  id: string
  name: string
  description: string
  category: string
  /**
   * The order counts: CardField.elementIndex points into this list. An element put in or taken out
   * in the middle shifts the index of those after it.
   */
  elements: readonly NewElement[]
  /**
   * Without fields a card has nothing to type, and applyCardFields gives its elements back
   * unchanged.
   */
  fields?: readonly CardField[]
}

/**
 * The theme's text colour is renamed to ink because text is already the function that makes text
 * elements. The colours are read once, as the module loads.
 */
const { primary, accent, text: ink, secondary } = defaultTheme.colors
/**
 * For the lesser lines, such as captions and roles. It is a fixed colour and does not come from
 * the theme.
 */
const quiet = '#64748B'
/**
 * A pale panel behind a card's content. Where a card uses it, it is the first element and takes
 * index 0, so the indexes of the content start at 1.
 */
const soft = (x: number, y: number, width: number, height: number, color = primary) =>
  shape(x, y, width, height, color, { borderRadius: 24, opacity: 0.1 })
/**
 * Sets the vertical alignment on a finished element. The old style is spread first, so size,
 * weight and colour stay and just verticalAlign is replaced.
 */
const labelled = (element: NewElement, vertical = 'middle'): NewElement => ({
  ...element,
  style: { ...element.style, verticalAlign: vertical },
})
/**
 * Derives the key from the label: lower case, with each run of other characters than letters,
 * digits and underscores turned into one hyphen, so 'What it says' becomes 'what-it-says'. A
 * changed label therefore changes the key too. The index counts elements after flatMap has
 * flattened them: in 'three-figures' the panel is 0 and each figure is followed by its meaning, so
 * for i = 1 the figure is 1 + 2 * 1 = 3 and the meaning is 4.
 */
const field = (
  elementIndex: number,
  label: string,
  type: CardField['type'] = 'text',
): CardField => ({
  key: label.toLowerCase().replace(/\W+/g, '-'),
  label,
  type,
  elementIndex,
})
const white = '#ffffff'

/** Small compositions, in the colours of the usual theme. */
export const cardTemplates: readonly CardTemplate[] = [
  {
    id: 'figure',
    name: 'Figure',
    description: 'One number and what it stands for',
    category: 'Numbers',
    elements: [
      soft(0, 0, 480, 300),
      labelled(text(40, 36, 400, 130, '87%', 96, { bold: true, color: primary })),
      text(40, 184, 400, 80, 'of customers stay for a second year', 26, { color: quiet }),
    ],
    fields: [field(1, 'Figure'), field(2, 'What it says', 'textarea')],
  },
  {
    id: 'figure-change',
    name: 'Figure with change',
    description: 'A number, and how it moved since last time',
    category: 'Numbers',
    elements: [
      soft(0, 0, 520, 280),
      text(40, 36, 440, 40, 'Revenue', 24, { color: quiet }),
      labelled(text(40, 84, 440, 100, '€ 1.2 m', 72, { bold: true })),
      icon(40, 206, 36, 'lucide:trending-up', '#16A34A'),
      labelled(
        text(90, 204, 390, 40, '+18% since last year', 24, { bold: true, color: '#15803D' }),
      ),
    ],
    fields: [field(1, 'What'), field(2, 'Figure'), field(4, 'Change')],
  },
  {
    id: 'three-figures',
    name: 'Three figures',
    description: 'Three numbers in a row',
    category: 'Numbers',
    elements: [
      soft(0, 0, 1200, 220),
      ...['120', '14', '4.8'].flatMap((figure, i) => [
        labelled(
          text(20 + 393 * i, 34, 374, 90, figure, 72, {
            bold: true,
            align: 'center',
            color: primary,
          }),
        ),
        text(20 + 393 * i, 138, 374, 50, ['customers', 'countries', 'stars of five'][i]!, 24, {
          align: 'center',
          color: quiet,
        }),
      ]),
    ],
    fields: [0, 1, 2].flatMap((i) => [
      field(1 + 2 * i, `Figure ${i + 1}`),
      field(2 + 2 * i, `Meaning ${i + 1}`),
    ]),
  },
  {
    id: 'quote',
    name: 'Quote',
    description: 'What somebody said, with their name',
    category: 'People',
    elements: [
      shape(0, 0, 8, 280, accent, { borderRadius: 4 }),
      labelled(text(48, 0, 800, 190, '“It took us a day to move, and we never looked back.”', 40)),
      text(48, 216, 800, 50, 'Ada Berg, Northwind', 24, { bold: true, color: quiet }),
    ],
    fields: [field(1, 'Quote', 'textarea'), field(2, 'Who said it')],
  },
  {
    id: 'person',
    name: 'Person',
    description: 'A colleague with their role',
    category: 'People',
    elements: [
      soft(0, 0, 420, 380),
      {
        ...shape(130, 44, 160, 160, primary),
        content: { shapeType: 'circle', text: 'AB' },
        style: {
          fill: primary,
          opacity: 1,
          shapeTextSize: 56,
          shapeTextWeight: 'bold',
          shapeTextColor: white,
        },
      },
      text(20, 236, 380, 50, 'Ada Berg', 32, { bold: true, align: 'center' }),
      text(20, 290, 380, 60, 'Head of Product', 24, { align: 'center', color: quiet }),
    ],
    fields: [field(1, 'Initials'), field(2, 'Name'), field(3, 'Role')],
  },
  {
    id: 'feature',
    name: 'Feature',
    description: 'An icon, a heading and a sentence',
    category: 'Content',
    elements: [
      soft(0, 0, 480, 350),
      icon(44, 44, 76, 'lucide:rocket', primary),
      text(44, 150, 392, 50, 'Ready in a day', 32, { bold: true }),
      text(44, 212, 392, 130, 'No project, no consultants: it runs before lunch.', 24, {
        color: quiet,
      }),
    ],
    fields: [field(2, 'Heading'), field(3, 'Text', 'textarea')],
  },
  {
    id: 'check-list',
    name: 'Check list',
    description: 'Three points that are done',
    category: 'Content',
    elements: [
      soft(0, 0, 640, 340),
      ...['First point', 'Second point', 'Third point'].flatMap((line, i) => [
        icon(44, 50 + 88 * i, 40, 'lucide:check', '#16A34A'),
        labelled(text(108, 44 + 88 * i, 488, 52, line, 28)),
      ]),
    ],
    fields: [0, 1, 2].map((i) => field(2 + 2 * i, `Point ${i + 1}`)),
  },
  {
    id: 'price',
    name: 'Price',
    description: 'A plan and what it costs',
    category: 'Content',
    elements: [
      soft(0, 0, 440, 450),
      text(40, 40, 360, 46, 'Team', 30, { bold: true, align: 'center' }),
      labelled(
        text(40, 104, 360, 110, '€ 49', 84, { bold: true, align: 'center', color: primary }),
      ),
      text(40, 222, 360, 40, 'a month', 22, { align: 'center', color: quiet }),
      text(40, 296, 360, 124, 'Ten people\nAll features\nHelp within a day', 24, {
        align: 'center',
      }),
    ],
    fields: [
      field(1, 'Plan'),
      field(2, 'Price'),
      field(3, 'Per'),
      field(4, 'What it has', 'textarea'),
    ],
  },
  {
    id: 'notice',
    name: 'Notice',
    description: 'Something that nobody should miss',
    category: 'Calls',
    elements: [
      shape(0, 0, 900, 160, accent, { borderRadius: 20, opacity: 0.18 }),
      icon(40, 50, 60, 'lucide:lightbulb', ink),
      labelled(
        text(130, 20, 730, 120, 'What people should remember from this slide', 30, { bold: true }),
      ),
    ],
    fields: [field(2, 'Text', 'textarea')],
  },
  {
    id: 'call',
    name: 'Call to action',
    description: 'What people should do next',
    category: 'Calls',
    elements: [
      shape(0, 0, 1000, 260, secondary, { borderRadius: 28 }),
      labelled(
        text(60, 40, 880, 80, 'Try it with your team', 48, {
          bold: true,
          align: 'center',
          color: white,
        }),
      ),
      {
        ...shape(340, 144, 320, 76, primary, { borderRadius: 38 }),
        content: { shapeType: 'rounded-rect', text: 'Start today' },
        style: {
          fill: primary,
          borderRadius: 38,
          opacity: 1,
          shapeTextSize: 28,
          shapeTextWeight: 'bold',
        },
      },
    ],
    fields: [field(1, 'Text'), field(2, 'Button')],
  },
  {
    id: 'progress',
    name: 'Progress',
    description: 'How far something is',
    category: 'Numbers',
    elements: [
      text(0, 0, 700, 46, 'Hiring plan', 28, { bold: true, color: ink }),
      {
        ...shape(0, 56, 700, 90, primary),
        content: { shapeType: 'progress-bar', percentage: 70 },
        style: { fill: primary, trackColor: '#e2e8f0', borderRadius: 20 },
      },
    ],
    fields: [field(0, 'What')],
  },
]

/** Around all of a card's elements. */
export function cardBounds({ elements }: Pick<CardTemplate, 'elements'>) {
  // Where there are no bounds to be had, a box of 1 by 1 stands in, so that a caller who divides
  // by the width or height to scale a card does not divide by zero.
  const { x, y, width: w, height: h } = boundsOf(elements) ?? { x: 0, y: 0, width: 1, height: 1 }
  return { x, y, w, h }
}

/** The card with what somebody typed in its fields. */
export const applyCardFields = (
  card: CardTemplate,
  values: Readonly<Record<string, string>>,
): CardTemplate => ({
  ...card,
  elements: card.elements.map((element, i) => {
    // Goes by position, not by any id. Should two fields name the same element, the first one
    // wins.
    const own = card.fields?.find(({ elementIndex }) => elementIndex === i)
    // Stays undefined both for an element without a field and for a field that has no entry in
    // values. This local text hides the imported function of the same name.
    const text = own && values[own.key]
    // The test is for undefined and not for falsy, so an emptied field really empties the element,
    // while an untouched one keeps its sample. With { figure: '92%' } the card 'figure' shows 92%
    // in element 1 and keeps the sentence in element 2. The rest of the content is spread first,
    // so a shape such as the circle in 'person' keeps its shapeType.
    return text === undefined ? element : { ...element, content: { ...element.content, text } }
  }),
})
