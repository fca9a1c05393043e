/*
 * Turns the words of one slide into placed and styled elements, a background and notes.
 * composeSlide opens a slide, which derives its colours from the theme and holds one growing list
 * of elements; the arrangement for the slide's kind then measures its texts, works out places and
 * adds to that list through add, text and shape. Elements keep the order in which they were added.
 * Font sizes of like parts are evened out only when the arrangement is done, because that needs
 * the whole list.
 */
import { contrastOf, darkenColor, isDark, lightenColor } from './colors.ts'
import { countLines, fittingSize } from './fitText.ts'
import { type NewElement, type SlidePlan, slideBox, type Values } from './slide.ts'
import type { DeckTheme } from './theme.ts'

// Words come from templates, from people or from a model; where they stand is decided here alone. Each element knows by
// its `slot` what it is to the slide, so that a deck can be arranged anew without touching a word.

export const slideKinds = [
  'title',
  'bullets',
  'two-column',
  'three-stats',
  'full-image',
  'quote',
  'comparison',
  'timeline',
  'icon-grid',
  'chart-focus',
  'table-content',
  'section',
  'closing',
] as const
export type SlideKind = (typeof slideKinds)[number]

export const deckStyles = ['professional', 'creative', 'minimal', 'bold'] as const
export type DeckStyle = (typeof deckStyles)[number]

export interface SlideItem {
  title?: string
  text?: string
  /** A figure, a date or a step. */
  value?: string
  icon?: string
}

/** What a slide says. */
export interface SlideWords {
  kind: SlideKind
  title: string
  subtitle?: string
  items?: readonly SlideItem[]
  chart?: {
    type: string
    labels: readonly string[]
    series: readonly { label: string; values: readonly number[] }[]
  }
  /**
   * The first row is drawn as the header. Rows may differ in length: the longest sets the column
   * width that the text is measured with.
   */
  rows?: readonly (readonly string[])[]
  notes?: string
}

/** What stands beside the title of a cover. */
export type CoverMotif = 'orbs' | 'ripples' | 'bars' | 'tiles' | 'slope'

export interface Look {
  theme: DeckTheme
  style: DeckStyle
  /**
   * Read by covers in the professional style alone; left out, it counts as orbs.
   */
  motif?: CoverMotif
}

type Place = readonly [x: number, y: number, width: number, height: number]

interface TextLook {
  /**
   * The size wished for. fittingSize gets it together with the room of the box, and its answer is
   * what the element carries.
   */
  size: number
  color?: string
  isBold?: boolean
  isHeading?: boolean
  align?: 'left' | 'center' | 'right'
  vertical?: 'top' | 'middle' | 'bottom'
  isItalic?: boolean
  level?: 'h1' | 'h2' | 'p'
  lineHeight?: number
  isList?: boolean
}

const margin = 140
/**
 * With a slide 1920 wide this is 1640, the number that the examples below count with.
 */
const inner = slideBox.width - 2 * margin

/** Colours and corners of a style. */
function dress({ theme, style }: Look) {
  const { primary, secondary, accent, background, text } = theme.colors
  const onDark = isDark(background)
  // On a dark ground the background goes 0.62 of the way to white, on a light one the text colour
  // goes 0.35 of the way, so quiet words keep a tint of the theme.
  const quiet = onDark ? lightenColor(background, 0.62) : lightenColor(text, 0.35)
  const cover = style === 'minimal' ? background : style === 'professional' ? secondary : primary
  const coverEnd = style === 'creative' ? secondary : darkenColor(primary, 0.25)
  // The cover may be any of three theme colours, so text or background is taken by contrast. In
  // the minimal style the cover is the background itself, whose contrast with itself is 1, the
  // least there is, so text wins.
  const dark = contrastOf(text, cover) >= contrastOf(background, cover) ? text : background
  // White goes on a cover with a brightness below 0.4. A cover that can't be read as a colour
  // counts as light and gets the theme's own colour.
  const ink = isDark(cover) ? '#ffffff' : dark
  return {
    primary,
    accent,
    text,
    background,
    quiet,
    cover,
    coverEnd,
    ink,
    quietInk: isDark(cover) ? lightenColor(cover, 0.78) : quiet,
    radius: { professional: 12, creative: 32, minimal: 0, bold: 0 }[style],
    /** Things side by side take turns. A light accent is for ornaments alone: nobody could read its figures. */
    pair: [primary, contrastOf(accent, background) >= 3 ? accent : onDark ? text : secondary],
    series: [
      primary,
      accent,
      isDark(secondary) && onDark ? lightenColor(secondary, 0.4) : secondary,
    ],
  }
}

function openSlide(look: Look, kind: SlideKind) {
  const { theme } = look
  const colors = dress(look)
  const elements: NewElement[] = []
  const add = (
    type: string,
    slot: string,
    place: Place,
    content: Values,
    style: Values,
    rotation = 0,
  ) => {
    // Arrangements work in fractions: a top of 349.2 becomes 349 here. Position and size are
    // rounded each on its own.
    const [x, y, width, height] = place.map(Math.round) as [number, number, number, number]
    elements.push({
      type,
      x,
      y,
      width,
      height,
      rotation,
      locked: false,
      content: { ...content, slot: `${kind}.${slot}` },
      style,
    })
  }
  return {
    colors,
    elements,
    add,
    text(slot: string, place: Place, text: string | undefined, options: TextLook) {
      // Absent or blank text adds no element, so arrangements can pass optional words on without
      // asking first.
      if (!text?.trim()) return
      const { isBold = false, isHeading = false, lineHeight = isHeading ? 1.12 : 1.4 } = options
      // A list is fitted to 40 less than its box, other text to 4 less. Arrangements that count
      // the lines of a list beforehand take off their own 40, and the two should change together.
      const room = { width: place[2] - (options.isList ? 40 : 4), height: place[3] }
      add(
        'text',
        slot,
        place,
        {
          text,
          level: options.level ?? 'p',
          ...(options.isList && { listType: 'bullet' }),
        },
        {
          fontSize: fittingSize(text, room, options.size, { isBold, lineHeight }),
          fontWeight: isBold ? 'bold' : 'normal',
          fontFamily: isHeading ? theme.fonts.heading : theme.fonts.body,
          textAlign: options.align ?? 'left',
          verticalAlign: options.vertical ?? 'top',
          color: options.color ?? colors.text,
          lineHeight,
          ...(options.isItalic && { fontStyle: 'italic' }),
        },
      )
    },
    shape(place: Place, fill: string, style: Values = {}, shapeType = 'rectangle', rotation = 0) {
      // The given style comes after fill and opacity and can replace both. The slot has no number
      // in it, so evenSizes passes over these elements.
      add('shape', 'decor', place, { shapeType }, { fill, opacity: 1, ...style }, rotation)
    },
  }
}
type Open = ReturnType<typeof openSlide>

/** The heading of a slide, and where its content begins. */
function heading({ colors, text, shape }: Open, { style }: Look, words: SlideWords): number {
  const { title, subtitle } = words
  if (style === 'bold') {
    shape([0, 0, 36, 1080], colors.primary)
    text('title', [margin, 84, inner, 120], title, {
      size: 68,
      isBold: true,
      isHeading: true,
      level: 'h2',
      vertical: 'middle',
    })
  } else if (style === 'creative') {
    shape([1650, -170, 420, 420], colors.accent, { opacity: 0.18 }, 'circle')
    text('title', [margin, 92, 1480, 104], title, {
      size: 62,
      isBold: true,
      isHeading: true,
      level: 'h2',
      vertical: 'middle',
      color: colors.primary,
    })
  } else if (style === 'minimal') {
    text('title', [margin, 92, inner, 104], title, {
      size: 58,
      isBold: true,
      isHeading: true,
      level: 'h2',
      vertical: 'middle',
    })
    shape([margin, 206, inner, 3], colors.text, { opacity: 0.16 })
  } else {
    shape([margin, 82, 96, 8], colors.accent, { borderRadius: 4 })
    text('title', [margin, 104, inner, 96], title, {
      size: 60,
      isBold: true,
      isHeading: true,
      level: 'h2',
      vertical: 'middle',
    })
  }
  // The subtitle's box ends at 280, hence content from 320 on; without one, 270 still clears the
  // lowest title box, which ends at 204, and the minimal style's rule at 209.
  text('subtitle', [margin, 228, inner, 52], subtitle, { size: 34, color: colors.quiet })
  return subtitle ? 320 : 270
}

const motifs: Record<CoverMotif, (open: Open) => void> = {
  orbs({ colors, shape }) {
    shape([1290, -180, 980, 980], colors.primary, { opacity: 0.28 }, 'circle')
    shape([1560, 520, 620, 620], '#ffffff', { opacity: 0.07 }, 'circle')
  },
  ripples({ colors, shape }) {
    for (const size of [1240, 900, 560]) {
      // Each ring is centred on 1640, 540, as is the accent disc after the loop: size 1240 starts
      // at 1020, -80. Smaller rings are stronger, from about 0.09 for 1240 to 0.13 for 560.
      const place: Place = [1640 - size / 2, 540 - size / 2, size, size]
      shape(place, size > 600 ? '#ffffff' : colors.primary, { opacity: 0.06 + 40 / size }, 'circle')
    }
    shape([1540, 440, 200, 200], colors.accent, {}, 'circle')
  },
  bars({ colors, shape }) {
    const heights = [130, 210, 180, 330, 460, 640, 800]
    heights.forEach((height, i) => {
      const isLast = i === heights.length - 1
      // Taking the height from 1080 stands every bar on the lower edge. The sixth bar reaches an
      // opacity of 0.8, and the last is solid and in the accent colour.
      shape([1120 + i * 112, 1080 - height, 84, height], isLast ? colors.accent : colors.primary, {
        opacity: isLast ? 1 : 0.35 + i * 0.09,
      })
    })
  },
  tiles({ colors, shape }) {
    const shares = [0.5, 0.2, 0, 0.7, 0.35, 1, 0.15, 0.45, 0.6, 0]
    shares.forEach((opacity, i) => {
      // Two columns, filled row by row: index 5 has share 1 and lands at 1680, 420 as the one
      // accent tile. A share of 0 leaves a gap but still uses up its place.
      const place: Place = [1440 + (i % 2) * 240, -60 + Math.floor(i / 2) * 240, 240, 240]
      if (opacity) shape(place, opacity === 1 ? colors.accent : colors.primary, { opacity })
    })
  },
  slope({ colors, shape }) {
    shape([1460, -320, 560, 1720], colors.primary, { opacity: 0.45 }, 'rectangle', 24)
    shape([1700, -320, 560, 1720], '#ffffff', { opacity: 0.08 }, 'rectangle', 24)
    shape([1424, -320, 16, 1720], colors.accent, {}, 'rectangle', 24)
  },
}

function cover(
  open: Open,
  { style, motif = 'orbs' }: Look,
  { title, subtitle, kind }: SlideWords,
): void {
  const { colors, text, shape } = open
  const { ink, quietInk } = colors
  // Sections and closings are a step smaller than the opening title, and the bold style adds 24 to
  // either.
  const size = kind === 'title' ? 120 : 104
  // The title ends where the subtitle begins, however many lines it has.
  const write = (x: number, width: number, end: number, more: Partial<TextLook> = {}) =>
    text('title', [x, end - 300, width, 300], title, {
      size,
      isBold: true,
      isHeading: true,
      level: 'h1',
      vertical: 'bottom',
      color: ink,
      ...more,
    })
  if (style === 'minimal') {
    write(margin, 1500, 550)
    shape([margin, 596, 96, 6], colors.primary)
    text('subtitle', [margin, 640, 1300, 130], subtitle, { size: 40, color: quietInk })
  } else if (style === 'creative') {
    shape([-220, 640, 720, 720], '#ffffff', { opacity: 0.08 }, 'circle')
    shape([1550, -250, 560, 560], colors.accent, {}, 'circle')
    // 260 + 1400 / 2 and 360 + 1200 / 2 both give 960, so title and subtitle share one axis.
    write(260, 1400, 600, { align: 'center' })
    text('subtitle', [360, 640, 1200, 130], subtitle, {
      size: 46,
      align: 'center',
      color: quietInk,
    })
  } else if (style === 'bold') {
    shape([1500, 0, 420, 1080], colors.accent)
    write(margin, 1260, 640, { size: size + 24 })
    text('subtitle', [margin, 690, 1200, 140], subtitle, { size: 40, color: quietInk })
  } else {
    // The motif comes first, so title and subtitle follow its shapes in the list of elements.
    motifs[motif](open)
    write(margin, 1240, 540)
    shape([margin, 584, 120, 10], colors.accent, { borderRadius: 5 })
    text('subtitle', [margin, 634, 1100, 130], subtitle, { size: 40, color: quietInk })
  }
}

/** Places side by side, with room between them. */
const columns = (count: number, y: number, height: number, gap = 40): Place[] => {
  // Three columns with a gap of 40 are (1640 - 80) / 3 = 520 wide and start at 140, 700 and 1260.
  // A count of 0 gives an empty list, which is why callers that measure the first column fall back
  // on the full inner width.
  const width = (inner - gap * (count - 1)) / count
  return Array.from({ length: count }, (_, i) => [margin + i * (width + gap), y, width, height])
}

function card(
  { colors, shape }: Open,
  { style }: Look,
  [x, y, width, height]: Place,
  color: string,
) {
  const { radius: borderRadius } = colors
  // A dark colour would make its card a grey one.
  const ground = color === colors.accent ? color : colors.primary
  if (style === 'minimal') {
    shape([x, y, width, 3], color)
  } else {
    // At an opacity of 0.1 the ground is a mere tint, so text colours chosen against the slide's
    // background still serve on it. The full colour appears only in the narrow edge: on top in the
    // bold style, at the left in the professional one, none in the creative one.
    shape([x, y, width, height], ground, { opacity: 0.1, borderRadius })
    if (style === 'bold') shape([x, y, width, 12], color)
    if (style === 'professional') shape([x, y + 24, 6, height - 48], color, { borderRadius: 3 })
  }
}

/** How far the content of a card stands from its edge. */
const insetOf = ({ style }: Look) => (style === 'minimal' ? 0 : 48)

/** The most lines that any of these texts takes. */
const mostLines = (
  texts: readonly (string | undefined)[],
  width: number,
  size: number,
  isBold = false,
) => Math.max(0, ...texts.map((text) => (text?.trim() ? countLines(text, width, size, isBold) : 0)))

type Arrange = (open: Open, look: Look, words: SlideWords) => void

/** Content ends here, and what is lower than its room stands a little above the middle of it. */
const bottom = 990
/**
 * From 270, a block 500 high leaves 220 free and starts 0.36 of that lower, at about 349. A block
 * higher than its room starts at the top itself, never above it.
 */
const centred = (top: number, height: number) => top + Math.max(0, (bottom - top - height) * 0.36)
/** Cards with few words are still as high as a slide deserves. */
const leastCard = 500

/**
 * The record has to name every slide kind, so a kind added to slideKinds won't compile until it
 * has an arrangement here.
 */
const arrangements: Record<SlideKind, Arrange> = {
  title: cover,
  section: cover,
  closing: cover,

  bullets(open, look, words) {
    const lines = (words.items ?? [])
      .map(({ title, text }) => [title, text].filter(Boolean).join(': '))
      .join('\n')
    // Without items this is still 1, since splitting an empty string gives one part.
    const count = lines.split('\n').length
    // Up to ten lines at size 44 go beside the title. This is settled before the real size, which
    // is larger, so that size can depend on the number of points alone.
    const isSplit = countLines(lines, 940, 44) <= 10
    const size = count > 5 ? 46 : 56
    // More lines than points means that at least one point runs over. Wrapped points get tighter
    // lines, so that each holds together; otherwise three points stand 2.3 apart and six 1.9.
    const isWrapped = countLines(lines, isSplit ? 940 : inner - 40, size) > count
    const lineHeight = isWrapped ? 1.5 : count > 4 ? 1.9 : 2.3
    const options = { size, isList: true, lineHeight }
    if (!isSplit) {
      const top = heading(open, look, words) + 10
      open.text('body', [margin, top, inner, bottom - top], lines, options)
      return
    }
    // A few points stand beside their title, and have a slide to themselves.
    const { colors, shape, text } = open
    if (look.style === 'minimal') {
      shape([680, 140, 3, 800], colors.text, { opacity: 0.16 })
    } else {
      shape([0, 0, 680, 1080], colors.primary, { opacity: 0.1 })
      shape([-180, 760, 520, 520], colors.primary, { opacity: 0.12 }, 'circle')
      if (look.style === 'bold') shape([0, 0, 36, 1080], colors.primary)
      else shape([100, 150, 96, 8], colors.accent, { borderRadius: 4 })
    }
    // This layout does without heading(), so title and subtitle are placed here, within the panel
    // that ends at 680; the body starts at 780.
    text('title', [100, 190, 500, 400], words.title, {
      size: 64,
      isBold: true,
      isHeading: true,
      level: 'h2',
      color: look.style === 'creative' ? colors.primary : colors.text,
    })
    text('subtitle', [100, 620, 500, 160], words.subtitle, { size: 34, color: colors.quiet })
    text('body', [780, 130, 1000, 820], lines, { ...options, vertical: 'middle' })
  },

  'two-column'(open, look, words) {
    const { items = [] } = words
    const [size, lineHeight] = [42, 1.6]
    // Measured at the width of a column less the 40 of a list, because either text may become one.
    const lines = mostLines(
      items.map(({ text }) => text),
      (inner - 100) / 2 - 40,
      size,
    )
    const from = heading(open, look, words) + 20
    // The 130 covers title and rule, and one line is added as slack: five lines give 130 + 6 *
    // 67.2, about 533. This only finds the start, as the boxes themselves run down to the bottom.
    const top = centred(from, 130 + (lines + 1) * size * lineHeight)
    columns(2, top, bottom - top, 100).forEach(([x, y, width, height], i) => {
      const { title, text } = items[i] ?? {}
      const { primary } = open.colors
      open.text(`${i}.title`, [x, y, width, 70], title, {
        size: 46,
        isBold: true,
        isHeading: true,
        color: primary,
        vertical: 'middle',
      })
      open.shape([x, y + 90, width, 4], primary, { opacity: 0.25 })
      // Line breaks turn the text into a bullet list; a single paragraph stays plain. A column
      // without an item keeps only its rule.
      open.text(`${i}.text`, [x, y + 126, width, height - 126], text, {
        size,
        lineHeight,
        isList: text?.includes('\n'),
      })
    })
  },

  'three-stats'(open, look, words) {
    const top = heading(open, look, words)
    const items = (words.items ?? []).slice(0, 4)
    const inset = insetOf(look)
    // Four columns are 380 wide, which leaves 284 for words between insets of 48. Places are asked
    // for with no height here, since the height follows from this width.
    const wide = (columns(items.length, 0, 0)[0]?.[2] ?? inner) - 2 * inset
    const titles = items.map(({ title }) => title)
    // Distance from the card's top to the text: the title starts at 250 and takes 48 a line, its
    // size 40 times 1.2. One line gives 314, two or more give 362, so all cards keep their texts
    // level.
    const below = 250 + Math.min(2, mostLines(titles, wide, 40, true)) * 48 + 16
    const texts = items.map(({ text }) => text)
    // With one title line and three text lines this is 314 + 144 + 44 = 502, just over the least
    // height. Beyond four lines the card stops growing, and the fitting of the text has to make up
    // for it.
    const height = Math.max(leastCard, below + Math.min(4, mostLines(texts, wide, 34)) * 48 + 44)
    columns(items.length, centred(top, height), height).forEach((place, i) => {
      const { value, title, text } = items[i]!
      const [x, y] = place
      const color = open.colors.pair[i % 2]!
      card(open, look, place, color)
      open.text(`${i}.value`, [x + inset, y + 60, wide, 160], value, {
        size: 132,
        isBold: true,
        isHeading: true,
        color,
        vertical: 'middle',
      })
      open.text(`${i}.title`, [x + inset, y + 250, wide, below - 262], title, {
        size: 40,
        isBold: true,
        lineHeight: 1.2,
      })
      open.text(`${i}.text`, [x + inset, y + below, wide, height - below - 40], text, {
        size: 34,
        color: open.colors.quiet,
      })
    })
  },

  'full-image'(open, look, words) {
    const { subtitle, items = [], title } = words
    // Without a picture the slide looks finished all the same.
    open.shape([960, 0, 960, 1080], open.colors.primary, { opacity: 0.14 })
    open.shape([1240, 520, 900, 900], open.colors.primary, { opacity: 0.16 }, 'circle')
    open.shape([1500, 130, 220, 220], open.colors.accent, { opacity: 0.5 }, 'circle')
    // The first item's text describes the wanted picture and becomes the label; an empty one gives
    // way to the default.
    open.add(
      'placeholder',
      'image',
      [960, 0, 960, 1080],
      { label: items[0]?.text || 'Add a picture' },
      {},
    )
    open.text('title', [margin, 230, 720, 300], title, {
      size: 80,
      isBold: true,
      isHeading: true,
      level: 'h2',
      vertical: 'bottom',
    })
    // Without the rule at 574 the subtitle moves up from 620 to 570.
    const isPlain = look.style === 'minimal'
    if (!isPlain) open.shape([margin, 574, 96, 8], open.colors.accent, { borderRadius: 4 })
    open.text('subtitle', [margin, isPlain ? 570 : 620, 700, 280], subtitle, {
      size: 40,
      color: open.colors.quiet,
    })
  },

  quote(open, look, words) {
    const { colors } = open
    const isCentred = look.style === 'creative' || look.style === 'minimal'
    const align = isCentred ? 'center' : 'left'
    // Added directly, not through text(), so the mark keeps its size of 260 whatever its box.
    open.add(
      'text',
      'decor',
      isCentred ? [860, 190, 200, 190] : [margin + 30, 190, 200, 190],
      { text: '“', level: 'p' },
      {
        fontSize: 260,
        fontWeight: 'bold',
        fontFamily: 'Playfair Display',
        textAlign: align,
        color: colors.accent,
        lineHeight: 1,
      },
    )
    // A quote stands on the cover colour, as composeSlide decides, so its words need ink and
    // quietInk, not the ordinary text colours.
    open.text('title', [margin + 40, 350, inner - 80, 340], words.title, {
      size: 76,
      isHeading: true,
      level: 'h2',
      align,
      vertical: 'middle',
      lineHeight: 1.25,
      color: colors.ink,
    })
    open.text('subtitle', [margin + 40, 730, inner - 80, 70], words.subtitle, {
      size: 38,
      align,
      color: colors.quietInk,
    })
  },

  comparison(open, look, words) {
    const top = heading(open, look, words) + 10
    const { items = [] } = words
    const [size, lineHeight, inset] = [42, 1.7, insetOf(look)]
    // Half of the inner width less a gap of 60 is 790; insets of 48 on both sides leave 694 for
    // words.
    const wide = (inner - 60) / 2 - 2 * inset
    const texts = items.map(({ text }) => text)
    // At least two lines are reckoned, and half a line of slack. Five lines make 196 + 5.5 * 71.4,
    // about 589; two would make 375 and are raised to 500. The room above the bottom caps the
    // result.
    const lines = Math.max(2, mostLines(texts, wide - 40, size)) + 0.5
    const height = Math.min(bottom - top, Math.max(leastCard, 196 + lines * size * lineHeight))
    columns(2, centred(top, height), height, 60).forEach((place, i) => {
      const { title, text } = items[i] ?? {}
      const [x, y] = place
      // The second card shows the accent in its ground and edge only. Its title takes the text
      // colour, as an accent may be too light to read.
      const color = i ? open.colors.accent : open.colors.primary
      card(open, look, place, color)
      open.text(`${i}.title`, [x + inset, y + 44, wide, 80], title, {
        size: 50,
        isBold: true,
        isHeading: true,
        color: i ? open.colors.text : color,
        vertical: 'middle',
      })
      open.text(`${i}.text`, [x + inset, y + 148, wide, height - 180], text, {
        size,
        lineHeight,
        isList: text?.includes('\n'),
      })
    })
  },

  timeline(open, look, words) {
    const top = heading(open, look, words)
    const items = (words.items ?? []).slice(0, 6)
    // Where there is room, each step has a card of its own.
    const isCarded = items.length <= 4 && look.style !== 'minimal'
    const inset = isCarded ? 32 : 0
    // Four steps with gaps of 36 are 383 wide, or 319 between the insets of a card.
    const wide = (columns(items.length, 0, 0, 36)[0]?.[2] ?? inner) - 2 * inset
    const size = isCarded ? 38 : 42
    const titles = items.map(({ title }) => title)
    // Reckoned at 1.25 a line while the title is set at 1.2, which leaves a little air. Titles
    // count for two lines at most, and each step gets the same height, so the texts below start
    // level.
    const titleHigh = Math.min(2, mostLines(titles, wide, size, true)) * size * 1.25
    const texts = items.map(({ text }) => text)
    const textHigh = mostLines(texts, wide, 34) * 48
    const high = Math.max(isCarded ? 260 : 0, titleHigh + textHigh + 14 + 2 * inset)
    // y is the middle of the line, not the top of the block: values need 130 above it, and steps
    // begin 64 below. With top 270 and steps 317 high, the block of 511 starts at about 345 and
    // the line runs at 475.
    const y = centred(top, 130 + 64 + high) + 130
    open.shape([margin, y - 3, inner, 6], open.colors.primary, { opacity: 0.3, borderRadius: 3 })
    columns(items.length, top, 600, 36).forEach(([x, , width], i) => {
      const { value, title, text } = items[i]!
      const color = open.colors.pair[i % 2]!
      const from = y + 64
      open.shape([x, y - 22, 44, 44], color, {}, 'circle')
      if (isCarded) {
        const { primary, accent, radius: borderRadius } = open.colors
        // The same rule as in card(): only the accent tints its own ground, any other colour gives
        // way to primary.
        const fill = color === accent ? accent : primary
        open.shape([x, from, width, high], fill, { opacity: 0.1, borderRadius })
      }
      open.text(`${i}.value`, [x, y - 130, width, 80], value, {
        size: 48,
        isBold: true,
        isHeading: true,
        color,
        vertical: 'bottom',
      })
      open.text(`${i}.title`, [x + inset, from + inset, wide, titleHigh + 8], title, {
        size,
        isBold: true,
        lineHeight: 1.2,
      })
      const below = from + inset + titleHigh + 14
      open.text(`${i}.text`, [x + inset, below, wide, Math.max(textHigh + 8, 120)], text, {
        size: 34,
        color: open.colors.quiet,
      })
    })
  },

  'icon-grid'(open, look, words) {
    const top = heading(open, look, words)
    const items = (words.items ?? []).slice(0, 6)
    // Five or six items stand in threes, four in a square of two by two, fewer in one row. The
    // least of 1 keeps the division below from being 0 / 0 when there are no items.
    const across = items.length > 4 ? 3 : items.length === 4 ? 2 : Math.max(1, items.length)
    const rows = Math.ceil(items.length / across)
    const isFlat = rows > 1
    const inset = insetOf(look)
    // Beside the icon in a low card, below it in a high one.
    const [left, upper, size] = isFlat ? [inset + 116, 44, 76] : [inset, 196, 104]
    // In a low card the left offset already holds the inset, the icon of 76 and 40 of space, so
    // the words get what remains up to the right inset.
    const wide = columns(across, 0, 0)[0]![2] - left - inset
    const texts = items.map(({ text }) => text)
    const lines = Math.max(2, mostLines(texts, wide, 36))
    // The first value is the most that a row may take, with 40 kept for the gap between two rows.
    // From 270, two rows get up to 340 each; two lines of text need 44 + 96 + 102 + 40 = 282, so
    // 282 is used.
    const high = Math.min(
      (bottom - top - 40) / rows,
      Math.max(isFlat ? 0 : leastCard, upper + 96 + lines * 51 + 40),
    )
    const from = centred(top, rows * high + (rows - 1) * 40)
    items.forEach(({ icon = 'lucide:star', title, text }, i) => {
      // With three across, the fifth item has index 4 and goes to column 1 of row 1. Only x and
      // width come from the column; y is worked out from the row.
      const [x, , width] = columns(across, top, high)[i % across]!
      const y = from + Math.floor(i / across) * (high + 40)
      const color = open.colors.pair[i % 2]!
      card(open, look, [x, y, width, high], color)
      open.add(
        'icon',
        `${i}.icon`,
        [x + inset, y + 48, size, size],
        { iconName: icon, iconColor: color },
        { opacity: 1 },
      )
      open.text(`${i}.title`, [x + left, y + upper, wide, 76], title, {
        size: 44,
        isBold: true,
        isHeading: true,
        vertical: 'middle',
      })
      open.text(`${i}.text`, [x + left, y + upper + 88, wide, high - upper - 112], text, {
        size: 36,
        color: open.colors.quiet,
      })
    })
  },

  'chart-focus'(open, look, words) {
    const top = heading(open, look, words)
    const { chart, items = [] } = words
    // Sample figures fill in for a chart that was not given, so the slide still shows one.
    const {
      type = 'bar',
      labels = ['A', 'B', 'C'],
      series = [{ label: 'Series 1', values: [30, 50, 20] }],
    } = chart ?? {}
    // A fourth series takes the first colour again, since there are three to go round.
    const data = {
      labels,
      datasets: series.map((one, i) => ({ ...one, color: open.colors.series[i % 3] })),
    }
    // Beside figures the chart ends at 1200, and they begin at 1290.
    const place: Place = [margin, top, items.length ? 1060 : inner, bottom - top]
    open.add(
      'chart',
      'chart',
      place,
      { chartType: type, data },
      { fontSize: 26, color: open.colors.quiet, fontFamily: look.theme.fonts.body },
    )
    const some = items.slice(0, 3)
    const high = 220
    const from = centred(top, some.length * high)
    some.forEach(({ value, title, text }, i) => {
      const y = from + i * high
      const [x, width] = [margin + 1150, inner - 1150]
      if (look.style !== 'minimal') {
        open.shape([x - 34, y + 14, 6, high - 60], open.colors.accent, { borderRadius: 3 })
      }
      // An item without a value shows its title here, at 42. As evenSizes gives all values of a
      // slide the smallest size among them, one such item brings its neighbours down as well.
      open.text(`${i}.value`, [x, y, width, 90], value ?? title, {
        size: value ? 72 : 42,
        isBold: true,
        isHeading: true,
        color: open.colors.primary,
        vertical: 'middle',
      })
      // The title appears here only when a value stands above it; otherwise it has been used there
      // already and would be shown twice.
      open.text(`${i}.text`, [x, y + 98, width, high - 110], text ?? (value ? title : undefined), {
        size: 32,
        color: open.colors.quiet,
      })
    })
  },

  'table-content'(open, look, words) {
    const top = heading(open, look, words) + 10
    const { rows = [] } = words
    const wide = inner / Math.max(1, ...rows.map((row) => row.length))
    // Each row is as high as its fullest cell, with 44 added for the space around the words, and
    // the same 44 is taken off the width that they wrap in. The sizes below are tried with it.
    const heightAt = (size: number) =>
      rows.reduce((sum, row) => sum + mostLines(row, wide - 44, size) * size * 1.3 + 44, 0)
    const sizes = [38, 34, 30, 26, 22, 19, 16, 14, 12]
    // Sizes run from large to small, so the first that fits is the largest. If even 12 is too
    // high, 12 is taken and the height below is cut to the room.
    const fontSize = sizes.find((size) => heightAt(size) <= bottom - top) ?? 12
    // Small tables are stretched to 140 a row: four rows of one line need about 374 at size 38 but
    // get 560.
    const height = Math.min(bottom - top, Math.max(rows.length * 140, heightAt(fontSize)))
    open.add(
      'table',
      'table',
      [margin, centred(top, height), inner, height],
      { rows, headerRow: true },
      {
        headerBg: open.colors.primary,
        borderColor: isDark(open.colors.background) ? '#475569' : '#e2e8f0',
        cellPadding: 20,
        fontSize,
        fontFamily: look.theme.fonts.body,
        color: open.colors.text,
      },
    )
  },
}

/** Titles side by side are as large as the longest of them allows. */
function evenSizes(elements: readonly NewElement[]): NewElement[] {
  // Finds the part in slots with a number: three-stats.0.value gives value, while bullets.title
  // and quote.decor give nothing and keep their own size.
  const partOf = ({ content }: NewElement) => /\.\d+\.(\w+)$/.exec(String(content.slot))?.[1]
  const sizes = new Map<string, number>()
  for (const element of elements) {
    const part = partOf(element)
    // Elements without a font size, such as icons, give NaN here and are left out.
    const size = Number(element.style.fontSize)
    if (part && size) sizes.set(part, Math.min(size, sizes.get(part) ?? size))
  }
  // An element whose size changes is copied with a new style; the others are passed on as they
  // are.
  return elements.map((element) => {
    const fontSize = element.type === 'text' && sizes.get(partOf(element) ?? '')
    return fontSize ? { ...element, style: { ...element.style, fontSize } } : element
  })
}

/** Lays out what a slide says, in the colours, the fonts and the manner of a deck. */
export function composeSlide(words: SlideWords, look: Look): SlidePlan {
  const open = openSlide(look, words.kind)
  // This fills open.elements, so it has to run before evenSizes reads them.
  arrangements[words.kind](open, look, words)
  const { cover: color, coverEnd, background } = open.colors
  // These four kinds write in ink, which was chosen against the cover colour; the kinds listed
  // here and the arrangements that use ink must stay the same.
  const isCover = ['title', 'section', 'closing', 'quote'].includes(words.kind)
  return {
    elements: evenSizes(open.elements),
    background:
      isCover && look.style === 'creative'
        ? { type: 'gradient', value: `linear-gradient(135deg, ${color} 0%, ${coverEnd} 100%)` }
        : { type: 'solid', value: isCover ? color : background },
    notes: words.notes ?? '',
  }
}
