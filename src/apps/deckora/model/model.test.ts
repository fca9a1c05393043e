/*
 * Checks the slide model by small examples: diagrams, drawn strokes, path data, embeds, styles,
 * themes, templates, search and the fitting of text. The tests share no changing state and can run
 * in any order; each builds its own slides or walks through the built-in templates and looks. Many
 * expected values are exact numbers, so a change to a spacing, a letter width or a rounding rule
 * shows up here. Where only a part matters, the match is partial.
 */
import { expect, it } from 'vitest'
import { resolveEmbed } from '../elements/embeds.ts'
import { builtInTemplates } from '../templates/builtInTemplates.ts'
import { contrastOf, hslToHex } from './colors.ts'
import { composeSlide } from './composeSlide.ts'
import { makeTextElement } from './factories.ts'
import { heightForText, refitted } from './fitText.ts'
import { buildFreeformPath, strokeElement } from './freehand.ts'
import { suggestLayouts } from './layouts.ts'
import { parsePathData, pathControlPoints, serializePathCommands } from './pathData.ts'
import { plainStyle } from './plainStyle.ts'
import { redesigned, redesignStyles } from './redesign.ts'
import { textsOf, withReplaced } from './replaceText.ts'
import { adjustmentHandlesFor } from './shapes.ts'
import { placed, type SlideBackground, type SlideElement } from './slide.ts'
import {
  defaultSmartArtItems,
  layOutSmartArt,
  parseOrgChartCsv,
  smartArtItemsFromTemplate,
} from './smartArt.ts'
import { completeTheme, defaultTheme, rethemed, sanitizeFontName } from './theme.ts'

it('lays out diagrams from data', () => {
  // Slicing at 9 by default keeps whatever sample items there are, up to nine. Only elements
  // exactly 100 high are listed by their x, so a change to that height would empty the lists.
  const sizeOf = (type: 'funnel' | 'matrix' | 'hierarchy' | 'timeline', count = 9) => {
    const items = defaultSmartArtItems(type).slice(0, count)
    const { width, height, elements } = layOutSmartArt({ type, items })
    return { width, height, xs: elements.filter((each) => each.height === 100).map(({ x }) => x) }
  }
  // The places fit steps of 52.5 that are rounded: 52.5 becomes 53 and 157.5 becomes 158.
  expect(sizeOf('funnel')).toEqual({ width: 700, height: 430, xs: [0, 53, 105, 158] })
  expect(sizeOf('matrix', 3)).toMatchObject({ width: 600, height: 600 })
  // The first 260 belongs to the one on top, which stands over the middle of the three at 0, 260
  // and 520.
  expect(sizeOf('hierarchy')).toEqual({ width: 740, height: 280, xs: [260, 0, 260, 520] })
  expect(sizeOf('timeline')).toMatchObject({ width: 740, height: 250 })
  // Without items the width has to be a plain 0, not something left over from counting gaps or
  // taking the largest of nothing.
  expect(layOutSmartArt({ type: 'list', items: [] })).toMatchObject({ width: 0, elements: [] })
  // Reading a diagram back gives an empty label a numbered name, and fills two items up to three.
  const process = layOutSmartArt({ type: 'process', items: [{ label: 'One' }, { label: '' }] })
  expect(smartArtItemsFromTemplate(process).map(({ label }) => label)).toEqual([
    'One',
    'Item 2',
    'Item 3',
  ])
})

it('draws people below those to whom they report, and never in a circle', () => {
  // One case for each trouble: Ben comes twice, Eve reports to herself, and Kim and Lee report to
  // each other.
  const tree = parseOrgChartCsv(
    'name, manager\nAnn,\nBen, Ann\nBen, Ann\nEve, Eve\nKim, Lee\nLee, Kim',
  )
  // Both Bens stay, as two people may share a name. Eve goes to the top, and the circle is cut so
  // that Lee stands above Kim; nobody is lost.
  expect(tree).toEqual([
    {
      label: 'Ann',
      children: [
        { label: 'Ben', children: [] },
        { label: 'Ben', children: [] },
      ],
    },
    { label: 'Eve', children: [] },
    { label: 'Lee', children: [{ label: 'Kim', children: [] }] },
  ])
  // Other column titles are understood, too. Here an empty list of children would fail, since
  // toEqual passes over undefined keys but not over empty lists.
  expect(parseOrgChartCsv('employee, reports to\nAnn,')).toEqual([{ label: 'Ann' }])
  expect(parseOrgChartCsv('name, manager')).toEqual([])
})

it('reads any path data, and writes it back', () => {
  const rewritten = (text: string) => serializePathCommands(parsePathData(text))
  // Relative steps become absolute places: from 10 the line goes 5 on to 15, h another 5 to 20,
  // and v down to 15.
  expect(rewritten('m10 10l5 0h5v5z')).toBe('M10 10 L15 10 L20 10 L20 15 Z')
  // S leaves out its first control point, which mirrors the last one of the curve before: 10 10
  // mirrored at 10 0 is 10 -10.
  expect(rewritten('M0 0C0 10 10 10 10 0S20-10 20 0')).toBe(
    'M0 0 C0 10 10 10 10 0 C10 -10 20 -10 20 0',
  )
  // T mirrors in the same way: 10 10 at the end point 20 0 gives 30 -10.
  expect(rewritten('M0 0 Q 10 10 20 0 T 40 0')).toBe('M0 0 Q10 10 20 0 Q30 -10 40 0')
  // The two flags of an arc may stand without a space, so 0110 reads as 0, 1 and 10. The arc
  // itself is written as a line to its end.
  expect(rewritten('M0 0A5 5 0 0110 0')).toBe('M0 0 L10 0')
  // A second point starts a new number: -.5 and then .5.
  expect(rewritten('m-.5.5')).toBe('M-0.5 0.5')
  // Numbers without a command before them yield nothing.
  expect(rewritten('20 20')).toBe('')
  // The index counts commands from 0, so the curve after the M is 1, and its two control points
  // are 0 and 1.
  expect(pathControlPoints(parsePathData('M0 0C1 1 2 2 3 3'))).toMatchObject([
    { cmdIndex: 1, pointIndex: 0, anchorX: 3 },
    { cmdIndex: 1, pointIndex: 1, anchorX: 3 },
  ])
})

it('makes a shape of what is drawn by hand', () => {
  const pen = { color: '#000000', width: 3, smoothing: false }
  const at = (x: number, y: number, pressure = 0.5) => ({ x, y, pressure })
  expect(strokeElement([at(5, 5)], pen)).toBeUndefined()
  // Its box has no height, which is raised to 1, so no division by zero spoils the path. The
  // middle point lies on the line and drops out.
  const line = strokeElement([at(0, 50), at(50, 50), at(100, 50)], pen)!
  expect(line).toMatchObject({
    y: 50,
    height: 1,
    style: { fill: 'none' },
    content: { freeformPath: 'M 0.0 0.0 L 100.0 0.0' },
  })
  // The ends are 14 apart, just under the limit of 15, so the ring is closed; the single 0.9 is
  // enough for pressure to count.
  const ring = strokeElement([at(0, 0), at(90, 0, 0.9), at(90, 90), at(0, 14)], pen)!
  expect(ring.content).toMatchObject({
    isClosed: true,
    hasPressureData: true,
    pressurePoints: [0.5, 0.9, 0.5, 0.5],
  })
  expect(ring.content.freeformPath).toMatch(/ Z$/)
  // Three points are the fewest that give curves; with two, even a smooth stroke stays a straight
  // line.
  expect(
    buildFreeformPath(
      [
        [0, 0],
        [50, 50],
        [100, 0],
      ],
      true,
    ),
  ).toMatch(/^M 0\.0 0\.0 C /)
})

it.each([
  [
    'arrow-right',
    {},
    [
      [60, 25],
      [35, 35],
    ],
  ],
  [
    'arrow-up',
    {},
    [
      [25, 40],
      [35, 65],
    ],
  ],
  ['star-5', {}, [[68, 50]]],
  ['callout', { adjustTailX: 20 }, [[20, 95]]],
  ['arrow-left-right', {}, []],
])('knows where a shape is pulled: %s', (type, values, places) => {
  // Order and number of the handles count as well: a shape without any must give an empty list.
  expect(adjustmentHandlesFor(type, values).map(({ x, y }) => [x, y])).toEqual(places)
})

it.each([
  [
    'https://youtu.be/dQw4w9WgXcQ',
    { loop: true },
    'https://www.youtube.com/embed/dQw4w9WgXcQ?loop=1&playlist=dQw4w9WgXcQ',
  ],
  [
    'https://vimeo.com/123',
    { mute: true, startTime: 90 },
    'https://player.vimeo.com/video/123?muted=1&t=90s',
  ],
  ['https://www.loom.com/share/ab12', { autoplay: true }, 'https://www.loom.com/embed/ab12'],
  ['https://www.google.com/maps/embed?pb=1', {}, 'https://www.google.com/maps/embed?pb=1'],
  // The name of a service in an address makes it no page of that service.
  ['javascript:alert("google.com/maps/embed")', {}, undefined],
  [
    'https://evil.example/?google.com/maps/embed',
    {},
    'https://evil.example/?google.com/maps/embed',
  ],
  ['no address', {}, undefined],
])('shows a page within a slide: %s', (address, options, expected) => {
  // An address that cannot be shown resolves to undefined, which the optional chaining passes on
  // as the expected value. For YouTube, looping one video needs a playlist made of its own id.
  expect(resolveEmbed(address, options)?.embedUrl).toBe(expected)
})

it.each([
  ['#ff0000', true],
  ['linear-gradient(135deg, #fff 0%, rgba(1,2,3,0.5) 100%)', true],
  ['0 4px 16px rgba(15,23,42,0.15), 0 0 2px #000', true],
  ['url(https://evil.example/who.png)', false],
  ['image-set(a 1x)', false],
  ['red; background: url(x)', false],
  ['\\75rl(x)', false],
])('lets no style fetch anything: %s', (style, isPlain) => {
  // An accepted style comes back unchanged, not rewritten, and a refused one is undefined rather
  // than an empty text.
  expect(plainStyle(style)).toBe(isPlain ? style : undefined)
})

it('gives slides a new theme where they had the old one', () => {
  // The level serves as id, too, so two texts on one slide need different levels. A given style
  // wins over the font Inter.
  const text = (style: object, level = 'p'): SlideElement => ({
    ...{ id: level, type: 'text', x: 0, y: 0, width: 1, height: 1, rotation: 0, locked: false },
    content: { text: 'Our blue is #3B82F6', level },
    style: { fontFamily: 'Inter', ...style },
  })
  const { theme } = redesignStyles.find(({ id }) => id === 'dark')!
  const slide = {
    elements: [text({ color: '#3b82f6' }, 'h2'), text({ color: '#DB2777', fontFamily: 'Lora' })],
    background: { type: 'solid' as const, value: '#FFFFFF' },
  }
  const { elements, background } = rethemed(slide, defaultTheme, theme)
  // The colour is found although it is written in small letters, while the same code within the
  // words stays, because only styles are rethemed.
  expect(elements[0]).toMatchObject({
    content: { text: 'Our blue is #3B82F6' },
    style: { color: '#06B6D4', fontFamily: 'Space Grotesk' },
  })
  // A colour and a font that the old theme does not have were chosen by somebody, and stay.
  expect(elements[1]!.style).toEqual({ color: '#DB2777', fontFamily: 'Lora' })
  expect(background?.value).toBe('#0F172A')
  // What names neither font nor ground has the usual ones, and is read in the new theme, too.
  const title: SlideElement = { ...text({}, 'h1'), style: { color: '#475569' } }
  const plain: { elements: SlideElement[]; background: SlideBackground | null } = {
    elements: [title],
    background: null,
  }
  const bare = rethemed(plain, defaultTheme, theme)
  expect(bare.elements[0]!.style).toEqual({
    fontFamily: 'Space Grotesk',
    // A grey that the dark ground would swallow.
    color: theme.colors.text,
  })
  expect(bare.background?.value).toBe('#0F172A')
  // A theme with one colour given is filled up from the default, fonts included.
  expect(completeTheme({ colors: { primary: '#000000' } }).fonts).toEqual(defaultTheme.fonts)
  expect(sanitizeFontName(' Inter;}')).toBe('Inter')
})

it('has no template with words that are hard to read', () => {
  // The plain one has quiet small print.
  const templates = builtInTemplates.filter(({ name }) => name !== 'Minimal')
  const hard = templates.flatMap(({ name, slides }) =>
    slides.flatMap(({ elements, background }) => {
      // The first colour of six digits stands for the whole ground, so a gradient is judged by its
      // start. A template slide without a background, or without such a colour, makes the test
      // throw.
      const ground = background!.value.match(/#[\da-f]{6}/i)![0]
      // Texts without a slot are checked as well; only those whose slot ends in .decor may be
      // faint.
      return elements
        .filter(({ type, content }) => type === 'text' && !String(content.slot).endsWith('.decor'))
        .filter(({ style }) => contrastOf(String(style.color), ground) < 3)
        .map(({ content }) => `${name}: ${content.text}`)
    }),
  )
  expect(hard).toEqual([])
})

it('arranges a slide anew without touching a word or a figure', () => {
  const look = { theme: defaultTheme, style: 'professional' as const }
  // The kind speaks of three, yet two items are given, and one of them has no text of its own.
  const plan = composeSlide(
    {
      kind: 'three-stats',
      title: 'Results',
      items: [
        { value: '12', title: 'customers' },
        { value: '7', title: 'countries', text: 'Two more than last year' },
      ],
    },
    look,
  )
  const own: SlideElement = {
    ...{ id: 'own', type: 'text', x: 5, y: 5, width: 90, height: 30, rotation: 0, locked: false },
    content: { text: 'Mine' },
    style: {},
  }
  // Somebody changed 12 to 13 after the slide was composed. The new look must take its words from
  // the elements as they are now.
  const elements = [...placed(plan.elements), own].map((element) =>
    element.content.text === '12'
      ? { ...element, content: { ...element.content, text: '13' } }
      : element,
  )
  const { theme, style } = redesignStyles.find(({ id }) => id === 'tech')!
  const slide = redesigned({ elements, background: plan.background ?? null }, defaultTheme, {
    theme,
    style,
  })
  // Sorted, because a new arrangement may change the order of the elements, though not their
  // words.
  const words = (some: readonly SlideElement[]) => some.flatMap(textsOf).filter(Boolean).toSorted()
  expect(words(slide.elements)).toEqual(words(elements))
  const idOf = (some: readonly SlideElement[]) =>
    some.find((each) => each.content.text === '13')!.id
  // The figure keeps its id, so whatever refers to it by id still finds it.
  expect(idOf(slide.elements)).toBe(idOf(elements))
  expect(slide.elements.find(({ id }) => id === 'own')).toMatchObject({ x: 5, y: 5 })
})

it('loses nothing of any template in any new look', () => {
  for (const { name, theme, slides } of builtInTemplates) {
    for (const look of redesignStyles) {
      for (const [i, slide] of slides.entries()) {
        const held = { elements: placed(slide.elements), background: slide.background ?? null }
        // Found again by id, since order and places may differ in the new look.
        const kept = new Map(redesigned(held, theme, look).elements.map((each) => [each.id, each]))
        // An element that is gone counts as 0 by 0, so one check catches both the missing and
        // those shrunk to less than 1. Decoration belongs to the old look and may go.
        const lost = held.elements.filter(({ id, content }) => {
          const { width = 0, height = 0 } = kept.get(id) ?? {}
          return !String(content.slot).endsWith('.decor') && (width < 1 || height < 1)
        })
        expect(lost, `${name}, slide ${i + 1}, ${look.id}`).toEqual([])
      }
    }
  }
})

it('replaces what was searched for, and nothing like it', () => {
  const element = (type: string, content: object) => ({ type, content }) as unknown as SlideElement
  // Both texts have signs that regular expressions and replacements read in their own way: the dot
  // must not match the X in aXb, and $& must come out as written.
  const replaced = (type: string, content: object) =>
    withReplaced(element(type, content), 'a.b', '$& cost').content
  // The html version is dropped, as it would still hold the old words.
  expect(replaced('text', { text: 'A.B and aXb', html: '<b>A.B</b>' })).toEqual({
    text: '$& cost and aXb',
  })
  expect(replaced('code', { code: 'a.b()' })).toEqual({ code: '$& cost()' })
  // An address is not text that people read, so a match in it is left alone.
  expect(replaced('image', { src: 'a.b' })).toEqual({ src: 'a.b' })
  expect(replaced('table', { rows: [['a.b', { text: 'x a.b', fill: '#fff' }]] })).toEqual({
    rows: [['$& cost', { text: 'x $& cost', fill: '#fff' }]],
  })
})

it('offers three layouts that a deck could use', () => {
  const ids = (slides: { elements: { type: string }[] }[]) =>
    suggestLayouts(slides).map(({ layout }) => layout.id)
  expect(ids([])).toEqual(['icon-grid', 'image-text', 'two-column'])
  // Chart, table, icon, placeholder and four texts on one slide rule out five suggestions; five
  // slides in all let in the three that go by number.
  const types = ['chart', 'table', 'icon', 'placeholder', 'text', 'text', 'text', 'text']
  const full = [{ elements: types.map((type) => ({ type })) }, ...Array(4).fill({ elements: [] })]
  expect(ids(full)).toEqual(['comparison', 'quote', 'section-header'])
  expect([hslToHex(0, 1, 0.5), hslToHex(120, 1, 0.25), hslToHex(210, 0.5, 0.6)]).toEqual([
    '#ff0000',
    '#008000',
    '#6699cc',
  ])
})

it('keeps new words within the box of the old ones, in letters as large as there is room for', () => {
  const plan = composeSlide(
    { kind: 'title', title: 'Plan' },
    { theme: defaultTheme, style: 'creative' },
  )
  const title = placed(plan.elements).find(({ content }) => content.text === 'Plan')!
  // Takes over the new words as an editor would. Where refitted returns nothing, both sizes stay
  // as they are.
  const write = (element: SlideElement, text: string): SlideElement => {
    const { fontSize, fullSize } = refitted(element, text) ?? {}
    return {
      ...element,
      content: { ...element.content, text, ...(fullSize && { fullSize }) },
      style: { ...element.style, ...(fontSize && { fontSize }) },
    }
  }
  const long = write(
    title,
    'A spring campaign for everybody who has a garden, and for those without',
  )
  expect(long.style.fontSize).toBeLessThan(Number(title.style.fontSize))
  // The size comes back because fullSize was stored along with the smaller one; without it, the
  // long text's size would be the most allowed.
  expect(write(long, 'Plan B').style.fontSize).toBe(title.style.fontSize)
  // Fitting the old words would not have led to 400, so that size counts as chosen by hand and is
  // left alone.
  const chosen = { ...title, style: { ...title.style, fontSize: 400 } }
  expect(refitted(chosen, 'Plan B')).toBeUndefined()

  const [own] = placed([makeTextElement(0, 0, 400, 80, 'Our team', 40)])
  expect(heightForText(own!)).toBeUndefined()
  // At 40, a width of 120 has room for about 2.9 letter units, and 'Our team' needs 4.76. That
  // makes two lines of 52, or 104, more than the box's 80.
  expect(heightForText({ ...own!, width: 120 })).toBe(104)
  // Three lines by their breaks alone: 3 × 40 × 1.3 is 156.
  expect(heightForText(own!, 'Our team\nand\nothers')).toBe(156)
})

it('gives two things that a file calls alike names of their own', () => {
  const box = { type: 'shape', x: 0, y: 0, width: 9, height: 9, rotation: 0, locked: false }
  const shape = (id: string, content = {}) => ({ ...box, id, content, style: {} })
  // The connector stands before the shape it ends at, so its target must be found even though that
  // comes later in the list.
  const joined = { ...shape('4', { sourceId: '3', targetId: '5' }), type: 'connector' }
  const [first, second, line, last] = placed([shape('3'), shape('3'), joined, shape('5')])
  expect(second!.id).not.toBe(first!.id)
  // Where two shapes bore the same id, the connector holds on to the first of them.
  expect(line!.content).toEqual({ sourceId: first!.id, targetId: last!.id })
})
