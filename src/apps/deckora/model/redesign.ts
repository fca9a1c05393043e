/*
 * Moves the elements of a slide into a new look: their words are read back, a fresh plan is
 * composed from these, and each element takes the place of its match in the plan. Old and new are
 * matched by content.slot, a dotted text that begins with the kind of slide and goes on with a
 * name such as "title" or with an item's number and part. The theme is changed first, and that is
 * the whole result when no kind can be read from the slots.
 */
import { readList, readText } from '#lib/read.ts'
import {
  composeSlide,
  type DeckStyle,
  type Look,
  type SlideItem,
  type SlideKind,
  type SlideWords,
  slideKinds,
} from './composeSlide.ts'
import { fittingSize } from './fitText.ts'
import { placed, type SlideBackground, type SlideElement, type Values } from './slide.ts'
import { type DeckTheme, rethemed } from './theme.ts'

export interface RedesignStyle {
  id: string
  label: string
  description: string
  /** The dots by which it is known. */
  colors: readonly [string, string, string]
  theme: DeckTheme
  style: DeckStyle
}

/**
 * The last two lists are read by position: primary, secondary, accent, background and text, then
 * the heading and body fonts. Their type doesn't check the length, so each list must be complete.
 */
const look = (
  id: string,
  label: string,
  description: string,
  colors: RedesignStyle['colors'],
  style: DeckStyle,
  [primary, secondary, accent, background, text]: readonly string[],
  [heading, body]: readonly string[],
): RedesignStyle => ({
  id,
  label,
  description,
  colors,
  style,
  theme: {
    colors: {
      primary: primary!,
      secondary: secondary!,
      accent: accent!,
      background: background!,
      text: text!,
    },
    fonts: { heading: heading!, body: body! },
  },
})

/**
 * The dots are given separately from the theme, so changing a theme colour doesn't change the dot
 * that stands for it.
 */
export const redesignStyles: readonly RedesignStyle[] = [
  look(
    'modern',
    'Modern',
    'Clean lines, bold accents, spacious',
    ['#1E293B', '#3B82F6', '#F1F5F9'],
    'professional',
    ['#3B82F6', '#1E293B', '#06B6D4', '#FFFFFF', '#0F172A'],
    ['Space Grotesk', 'Inter'],
  ),
  look(
    'corporate',
    'Corporate',
    'Navy & gold, structured, formal',
    ['#1E3A5F', '#D4A853', '#F8FAFC'],
    'professional',
    ['#1E3A5F', '#152A45', '#D4A853', '#FFFFFF', '#1B2733'],
    ['Merriweather', 'Source Sans 3'],
  ),
  look(
    'creative',
    'Creative',
    'Vibrant gradients, playful shapes',
    ['#7C3AED', '#EC4899', '#FEF3C7'],
    'creative',
    ['#7C3AED', '#DB2777', '#F59E0B', '#FFFDF7', '#1F1235'],
    ['Poppins', 'Nunito'],
  ),
  look(
    'minimal',
    'Minimal',
    'Monochrome, typographic, lots of white space',
    ['#000000', '#6B7280', '#FFFFFF'],
    'minimal',
    ['#111111', '#374151', '#6B7280', '#FFFFFF', '#111111'],
    ['Inter', 'Inter'],
  ),
  look(
    'dark',
    'Dark Mode',
    'Deep backgrounds, neon accents',
    ['#0F172A', '#06B6D4', '#1E293B'],
    'professional',
    ['#06B6D4', '#1E293B', '#A78BFA', '#0F172A', '#F1F5F9'],
    ['Space Grotesk', 'Inter'],
  ),
  look(
    'warm',
    'Warm & Organic',
    'Earth tones, rounded shapes, friendly',
    ['#92400E', '#F59E0B', '#FEF3C7'],
    'creative',
    ['#92400E', '#78350F', '#F59E0B', '#FFFBF2', '#3B2412'],
    ['Fraunces', 'Nunito'],
  ),
  look(
    'tech',
    'Tech Forward',
    'Cyber blue, data-driven, futuristic',
    ['#020617', '#22D3EE', '#0F172A'],
    'bold',
    ['#0891B2', '#0F172A', '#22D3EE', '#020617', '#E2F5FA'],
    ['IBM Plex Sans', 'IBM Plex Sans'],
  ),
  look(
    'elegant',
    'Elegant',
    'Serif fonts, muted palette, sophisticated',
    ['#1C1917', '#A8A29E', '#FAF5F0'],
    'minimal',
    ['#57534E', '#1C1917', '#A8A29E', '#FAF5F0', '#1C1917'],
    ['Playfair Display', 'Lora'],
  ),
]

const slotOf = ({ content }: Pick<SlideElement, 'content'>) => readText(content.slot, '')

/** What a slide says that was laid out here, read back from it. */
function wordsOf(elements: readonly SlideElement[]): SlideWords | undefined {
  // The first element with a slot decides the kind for the whole slide.
  const first = elements.map(slotOf).find(Boolean)
  // The dot belongs to the comparison, so that a kind whose name merely begins like another one
  // isn't taken for it.
  const kind = slideKinds.find((each) => first?.startsWith(`${each}.`))
  if (!kind) return undefined
  // Keys are slots without the kind and its dot. If two elements share a slot, the later one wins.
  const bySlot = new Map(
    elements.map((element) => [slotOf(element).slice(kind.length + 1), element]),
  )
  // An empty text counts as missing.
  const text = (slot: string) => readText(bySlot.get(slot)?.content.text, '') || undefined
  const items: SlideItem[] = []
  for (const slot of bySlot.keys()) {
    // A slot like "0.icon" belongs to the first item. One without a second part, like "title", is
    // no item and is passed over.
    const [at, part] = slot.split('.')
    if (!part) continue
    const i = Number(at)
    // Slots may come in any order. If "2.text" comes first, three empty items are made, and the
    // others are filled when their slots turn up.
    while (items.length <= i) items.push({})
    const icon = bySlot.get(slot)?.content.iconName
    items[i] = { ...items[i], [part]: part === 'icon' ? readText(icon, '') : text(slot) }
  }
  // A body text takes precedence: it becomes the only item, whatever other items were found.
  const body = text('body')
  return {
    kind,
    title: text('title') ?? '',
    subtitle: text('subtitle'),
    items: body ? [{ text: body }] : items,
    // By their number a table is as high as it needs.
    rows: readList(bySlot.get('table')?.content.rows) as string[][],
  }
}

const isLaidOut = (element: SlideElement, kind: SlideKind) => slotOf(element).startsWith(`${kind}.`)

interface Designed {
  elements: readonly SlideElement[]
  background: SlideBackground | null
}

/**
 * Arranges a slide in a new look. No word and no figure changes: each element stays what it is and takes the place and the
 * style of its like in the new arrangement. What people added themselves stays where it stands, in the new colours.
 */
export function redesigned<S extends Designed>(slide: S, before: DeckTheme, next: Look): S {
  const recolored = rethemed(slide, before, next.theme)
  const words = wordsOf(slide.elements)
  if (!words) return recolored
  const plan = composeSlide(words, next)
  // Both this map and the filter for the others below use the elements of recolored. The set
  // compares by identity, so taking them from slide here could make moved elements appear twice.
  const kept = new Map(recolored.elements.map((element) => [slotOf(element), element]))
  const used = new Set<SlideElement>()
  const arranged = plan.elements.flatMap((fresh) => {
    const slot = slotOf(fresh)
    // Decoration is taken new from the plan, and the old one is filtered out below.
    if (slot.endsWith('.decor')) return placed([fresh])
    const own = kept.get(slot)
    // The plan may have a place for which the slide has no element. It stays empty rather than
    // adding something to the slide.
    if (!own) return []
    used.add(own)
    const { x, y, width, height } = fresh
    // Everything else, such as the content, comes from the slide's own element; only place,
    // rotation and style are new.
    return [{ ...own, x, y, width, height, rotation: 0, style: styleFor(own, fresh) }]
  })
  // What remains is what people added, and also laid-out elements for which the new plan has no
  // place, so that no content is lost. They come after the arranged ones.
  const others = recolored.elements.filter(
    (element) =>
      !used.has(element) && !(isLaidOut(element, words.kind) && slotOf(element).endsWith('.decor')),
  )
  // A picture as background outlives the new look; any other background gives way to that of the
  // plan, or to none.
  const isPicture = slide.background?.type === 'image'
  return {
    ...recolored,
    elements: [...arranged, ...others],
    background: isPicture ? slide.background : (plan.background ?? null),
  }
}

/** The new style, in which a text is as large as its own words allow. */
function styleFor(
  own: SlideElement,
  fresh: { style: Values; width: number; height: number },
): Values {
  // Other elements keep those style values that the plan doesn't set, while a text takes the
  // plan's style whole.
  if (own.type !== 'text') return { ...own.style, ...fresh.style }
  const { fontSize, fontWeight, lineHeight } = fresh.style
  const size = fittingSize(readText(own.content.text, ''), fresh, Number(fontSize), {
    isBold: fontWeight === 'bold',
    lineHeight: Number(lineHeight) || 1.3,
  })
  return { ...fresh.style, fontSize: size }
}
