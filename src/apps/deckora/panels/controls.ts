/*
 * Describes as data what people can set on a slide's elements, so that a panel can be drawn from
 * lists instead of being written out for each type. An entry names the kind of input, the key,
 * whether it belongs to the element's style or content, and the value shown while none is stored.
 * Small builders make the frequent kinds, and a `when` test hides an entry that has no use in the
 * element's present state. Ready-made filters, glass looks, shadows and animation names follow,
 * and one function keeps an image's filter in step with its sliders.
 */
import { codeLanguages } from '../elements/CodeDrawing.tsx'
import { patternTypes } from '../elements/fills.tsx'
import { isLineShape } from '../model/shapes.ts'
import type { SlideElement, Values } from '../model/slide.ts'

/**
 * The part of an element that holds the value. The builders below assume 'style', so a control
 * kept in content has to say so.
 */
type At = 'style' | 'content'

/** A value that people set, and how it is stored. The usual one is shown and isn't written. */
export type Control = {
  label: string
  /**
   * Name of the value within the part that `at` picks. The same key may mean different defaults in
   * different types: fontSize is usually 24 for text, 16 for a table and 14 for code.
   */
  key: string
  at: At
  help?: string
  /** Only where other values make sense of it. */
  when?: (element: SlideElement) => boolean
} & (
  | {
      /**
       * The step is optional in the range and given where it matters, as in 0.8 to 3 by 0.1. The
       * unit doesn't imply `share`: opacity and volume set both, while a figure's percentage has
       * '%' alone.
       */
      kind: 'slider'
      range: readonly [min: number, max: number, step?: number]
      usual: number
      unit?: string
      share?: boolean
    }
  | { kind: 'switch'; usual?: boolean }
  | { kind: 'text'; usual?: string; placeholder?: string }
  | { kind: 'number'; usual: number; least?: number }
  | { kind: 'select'; usual: string; options: readonly (readonly [value: string, label: string])[] }
  | { kind: 'color'; usual: string }
  | { kind: 'font'; usual: string }
)

/**
 * Makes options whose label is the value with a capital: 'dark' gives ['dark', 'Dark']. An empty
 * value would fail, as its first letter is read unchecked. Lists that need other wording write
 * their pairs out.
 */
const named = (...values: readonly string[]) =>
  values.map((value) => [value, value[0]!.toUpperCase() + value.slice(1)] as const)
/**
 * Test for `when` that passes only on a stored true. A switch that was never set counts as off,
 * and so does any other truthy value.
 */
const on = (key: string) => (element: SlideElement) => element.style[key] === true

/**
 * `more` is spread last, so it can add a unit or a condition and can also replace what is set
 * before it, such as `at`.
 */
const slider = (
  label: string,
  key: string,
  range: readonly [number, number, number?],
  usual: number,
  more: Partial<Control & { kind: 'slider' }> = {},
): Control => ({ kind: 'slider', label, key, at: 'style', range, usual, ...more })
/**
 * A usual value is set only if `more` brings one, as Line Numbers and Show Label do with true. The
 * cast is needed because Partial<Control> spans all kinds, so the compiler won't notice a field
 * here that belongs to another kind.
 */
const flag = (label: string, key: string, at: At = 'style', more: Partial<Control> = {}): Control =>
  ({ kind: 'switch', label, key, at, ...more }) as Control
/**
 * Takes its usual color as a plain string, so 'transparent' works as well as a hex value. The cast
 * hides wrong fields in `more`, as it does for flag.
 */
const color = (label: string, key: string, usual: string, more: Partial<Control> = {}): Control =>
  ({ kind: 'color', label, key, at: 'style', usual, ...more }) as Control

/**
 * One object shared by shape, image and icon, so a change here reaches all three.
 */
const opacity = slider('Opacity', 'opacity', [0, 100], 100, { share: true, unit: '%' })
/**
 * A function because the limit differs: 50 in most lists, 40 for charts and code.
 */
const radius = (most = 50) => slider('Border Radius', 'borderRadius', [0, most], 0, { unit: 'px' })
/**
 * Shared by shapes and connectors. Their usual values differ, though: a connector's end arrow
 * starts as 'arrow', a shape's as 'none'.
 */
const arrows = named('none', 'arrow', 'circle', 'diamond')

/** What an element's type lets people set, in the order of the panel. */
export const controlsOf: Readonly<Record<string, readonly Control[]>> = {
  text: [
    { kind: 'font', label: 'Font', key: 'fontFamily', at: 'style', usual: 'Inter' },
    { kind: 'number', label: 'Size', key: 'fontSize', at: 'style', usual: 24, least: 1 },
    color('Color', 'color', '#0F172A'),
    {
      kind: 'select',
      label: 'List',
      key: 'listType',
      at: 'content',
      usual: 'none',
      options: [
        ['none', 'None'],
        ['bullet', 'Bullets'],
        ['numbered', 'Numbers'],
      ],
    },
    slider('Line Height', 'lineHeight', [0.8, 3, 0.1], 1.3),
    slider('Letter Spacing', 'letterSpacing', [-5, 30, 0.5], 0, { unit: 'px' }),
    {
      kind: 'select',
      label: 'Capitals',
      key: 'textTransform',
      at: 'style',
      usual: 'none',
      options: [
        ['none', 'As typed'],
        ['uppercase', 'ALL CAPITALS'],
        ['lowercase', 'all small'],
        ['capitalize', 'Each Word'],
      ],
    },
    slider('Columns', 'columns', [1, 4], 1),
    slider('Padding', 'padding', [0, 80], 0, { unit: 'px' }),
    color('Background', 'backgroundColor', 'transparent'),
  ],
  shape: [
    color('Fill', 'fill', '#3B82F6'),
    color('Outline', 'borderColor', 'transparent'),
    slider('Outline Width', 'borderWidth', [0, 40], 0, { unit: 'px' }),
    ...(
      [
        ['Start Arrow', 'startArrow'],
        ['End Arrow', 'endArrow'],
      ] as const
    ).map(
      ([label, key]): Control => ({
        kind: 'select',
        label,
        key,
        at: 'style',
        usual: 'none',
        options: arrows,
        // Only an open line has ends to put arrows on. A freeform counts as open until isClosed is
        // exactly true, so one without the value gets the arrow choices. String() is there because
        // content values aren't typed as text.
        when: ({ content }) =>
          isLineShape(String(content.shapeType)) ||
          (content.shapeType === 'freeform' && content.isClosed !== true),
      }),
    ),
    radius(),
    opacity,
    {
      kind: 'select',
      label: 'Pattern',
      key: 'patternType',
      at: 'style',
      usual: 'none',
      options: [['none', 'None'], ...named(...patternTypes)],
    },
    color('Pattern Color', 'patternColor', '#ffffff', {
      // Shown only while a listed pattern is chosen. The cast to 'dots' merely satisfies the
      // parameter type of includes; at run time any stored value is compared, and a missing one
      // fails the test.
      when: ({ style }) => patternTypes.includes(style.patternType as 'dots'),
    }),
    slider('Pattern Size', 'patternScale', [0.5, 5, 0.1], 1, {
      // The same test as for the pattern's color, so that both come and go together.
      when: ({ style }) => patternTypes.includes(style.patternType as 'dots'),
    }),
    slider('Label Size', 'shapeTextSize', [8, 120], 18),
    color('Label Color', 'shapeTextColor', '#ffffff'),
    {
      kind: 'select',
      label: 'Label Weight',
      key: 'shapeTextWeight',
      at: 'style',
      usual: 'normal',
      options: named('normal', 'bold'),
    },
  ],
  image: [
    opacity,
    radius(),
    slider('Brightness', 'brightness', [0, 200, 5], 100),
    slider('Contrast', 'contrastVal', [0, 200, 5], 100),
  ],
  chart: [
    slider('Text Size', 'fontSize', [8, 40], 11),
    color('Text Color', 'color', '#64748b'),
    radius(40),
  ],
  table: [
    flag('Header Row', 'headerRow', 'content'),
    color('Header Color', 'headerBg', 'transparent'),
    color('Text Color', 'color', '#0F172A'),
    color('Border', 'borderColor', '#e2e8f0'),
    slider('Text Size', 'fontSize', [8, 60], 16),
    slider('Cell Padding', 'cellPadding', [0, 40], 10, { unit: 'px' }),
    { kind: 'font', label: 'Font', key: 'fontFamily', at: 'style', usual: 'Inter' },
  ],
  icon: [
    { kind: 'text', label: 'Icon', key: 'iconName', at: 'content', placeholder: 'lucide:star' },
    { kind: 'color', label: 'Color', key: 'iconColor', at: 'content', usual: '#3B82F6' },
    opacity,
    radius(),
  ],
  video: [
    {
      kind: 'text',
      label: 'URL',
      key: 'url',
      at: 'content',
      placeholder: 'YouTube, Vimeo, Loom, Figma, Maps...',
      help: 'Supports YouTube, Vimeo, Loom, Figma, Google Maps, or any iframe URL',
    },
    flag('Autoplay', 'autoplay', 'content'),
    flag('Loop', 'loop', 'content'),
    flag('Mute', 'mute', 'content'),
    {
      kind: 'number',
      label: 'Start Time (seconds)',
      key: 'startTime',
      at: 'content',
      usual: 0,
      least: 0,
    },
    radius(),
  ],
  audio: [
    {
      kind: 'text',
      label: 'Audio URL',
      key: 'url',
      at: 'content',
      placeholder: 'https://example.com/sound.mp3',
    },
    flag('Autoplay', 'autoplay', 'content'),
    flag('Loop', 'loop', 'content'),
    {
      kind: 'slider',
      label: 'Volume',
      key: 'volume',
      at: 'content',
      range: [0, 100, 5],
      usual: 80,
      share: true,
      unit: '%',
    },
    radius(),
  ],
  code: [
    {
      kind: 'select',
      label: 'Language',
      key: 'language',
      at: 'content',
      usual: 'javascript',
      options: codeLanguages.map((id) => [id, id] as const),
    },
    {
      kind: 'select',
      label: 'Theme',
      key: 'theme',
      at: 'style',
      usual: 'dark',
      options: named('dark', 'light'),
    },
    { kind: 'number', label: 'Font Size', key: 'fontSize', at: 'style', usual: 14, least: 1 },
    flag('Line Numbers', 'showLineNumbers', 'content', { usual: true } as Partial<Control>),
    radius(40),
  ],
  connector: [
    {
      kind: 'select',
      label: 'Line Type',
      key: 'lineType',
      at: 'content',
      usual: 'straight',
      options: named('straight', 'elbow', 'curved'),
    },
    color('Stroke Color', 'strokeColor', '#64748b'),
    slider('Stroke Width', 'strokeWidth', [1, 8], 2, { unit: 'px' }),
    {
      kind: 'select',
      label: 'Stroke Style',
      key: 'strokeDash',
      at: 'style',
      usual: 'solid',
      options: named('solid', 'dashed', 'dotted'),
    },
    {
      kind: 'select',
      label: 'Start Arrow',
      key: 'startArrow',
      at: 'style',
      usual: 'none',
      options: arrows,
    },
    {
      kind: 'select',
      label: 'End Arrow',
      key: 'endArrow',
      at: 'style',
      usual: 'arrow',
      options: arrows,
    },
  ],
  placeholder: [{ kind: 'text', label: 'Hint', key: 'label', at: 'content' }],
}

/** Effects of letters, each with what belongs to it. */
export const textEffects: readonly Control[] = [
  {
    kind: 'select',
    label: 'Letters',
    key: 'fillMode',
    at: 'style',
    usual: 'solid',
    options: [
      ['solid', 'One color'],
      ['gradient', 'Gradient'],
    ],
  },
  ...(
    [
      {
        kind: 'select',
        label: 'Gradient',
        key: 'gradientType',
        at: 'style',
        usual: 'linear',
        options: named('linear', 'radial', 'conic'),
      },
      slider('Angle', 'gradientAngle', [0, 360, 5], 90, { unit: '°' }),
      color('From', 'gradientStart', '#3B82F6'),
      flag('Color Between', 'gradientMidEnabled'),
      color('Between', 'gradientMid', '#EC4899', { when: on('gradientMidEnabled') }),
      color('To', 'gradientEnd', '#8B5CF6'),
      flag('Shimmer', 'textShimmerEnabled'),
      slider('Seconds', 'textShimmerSpeed', [1, 10, 0.5], 3, { when: on('textShimmerEnabled') }),
    ] as readonly Control[]
  ).map(
    (control): Control => ({
      ...control,
      // Adds the gradient test in front of each control's own one. 'Between' thus needs fillMode
      // 'gradient' and gradientMidEnabled, while 'To', which has no test of its own, falls back to
      // true and needs only the first. control.when is still the original test, since the spread
      // makes a new object.
      when: (element) => element.style.fillMode === 'gradient' && (control.when?.(element) ?? true),
    }),
  ),
  flag('Shadow', 'textShadowEnabled'),
  slider('Right', 'textShadowX', [-20, 20], 2, { when: on('textShadowEnabled') }),
  slider('Down', 'textShadowY', [-20, 20], 2, { when: on('textShadowEnabled') }),
  slider('Blur', 'textShadowBlur', [0, 40], 4, { when: on('textShadowEnabled') }),
  color('Shadow Color', 'textShadowColor', '#00000066', { when: on('textShadowEnabled') }),
  flag('Glow', 'textGlowEnabled'),
  color('Glow Color', 'textGlowColor', '#3B82F6', { when: on('textGlowEnabled') }),
  slider('Glow Size', 'textGlowSize', [1, 60], 10, {
    // Takes turns with Intensity below: under a glow, exactly one of the two is shown, depending
    // on neon.
    when: ({ style }) => style.textGlowEnabled === true && !style.textNeonEnabled,
  }),
  flag('Neon', 'textNeonEnabled', 'style', { when: on('textGlowEnabled') }),
  slider('Intensity', 'textNeonIntensity', [0, 4], 2, {
    // Glow is tested as well, so a neon value left on without glow doesn't bring up this slider.
    when: ({ style }) => style.textGlowEnabled === true && style.textNeonEnabled === true,
  }),
  flag('Depth', 'text3dEnabled'),
  slider('How Deep', 'text3dDepth', [1, 20], 4, { when: on('text3dEnabled') }),
  color('Depth Color', 'text3dColor', '#00000033', { when: on('text3dEnabled') }),
  flag('Outline', 'textStrokeEnabled'),
  slider('Outline Width', 'textStrokeWidth', [0.5, 10, 0.5], 1, { when: on('textStrokeEnabled') }),
  color('Outline Color', 'textStrokeColor', '#000000', { when: on('textStrokeEnabled') }),
]

/** What a shape that shows a figure lets people set, in place of what other shapes have. */
export const figureControls: readonly Control[] = [
  {
    kind: 'slider',
    label: 'Percentage',
    key: 'percentage',
    at: 'content',
    range: [0, 100],
    usual: 50,
    unit: '%',
  },
  flag('Show Label', 'showLabel', 'content', { usual: true } as Partial<Control>),
  color('Color', 'fill', '#3B82F6'),
  color('Track', 'trackColor', '#e2e8f0'),
  slider('Ring Width', 'ringWidth', [2, 30], 10, {
    // A bar has no ring whose width could be set. Any other shapeType shows the slider, a missing
    // one included.
    when: ({ content }) => content.shapeType !== 'progress-bar',
  }),
]

/**
 * Both choices are kept in content, not in style. With nothing stored, the panel shows 'linear'
 * and 'Boxes'.
 */
export const processControls: readonly Control[] = [
  {
    kind: 'select',
    label: 'Layout',
    key: 'layoutStyle',
    at: 'content',
    usual: 'linear',
    options: named('linear', 'vertical', 'radial'),
  },
  {
    kind: 'select',
    label: 'Steps',
    key: 'itemShape',
    at: 'content',
    usual: 'rect',
    options: [
      ['rect', 'Boxes'],
      ['circle', 'Circles'],
      ['diamond', 'Diamonds'],
    ],
  },
]

/**
 * The last part of each row is a value for the CSS filter property. 100% means the full effect for
 * grayscale, sepia and invert, but no change for saturate, which is why that one has 200%.
 */
export const filterPresets: readonly (readonly [id: string, label: string, filter: string])[] = [
  ['none', 'None', ''],
  ['grayscale', 'Grayscale', 'grayscale(100%)'],
  ['sepia', 'Sepia', 'sepia(100%)'],
  ['blur', 'Blur', 'blur(3px)'],
  ['invert', 'Invert', 'invert(100%)'],
  ['saturate', 'Saturate', 'saturate(200%)'],
]

/** Values that follow from others: a picture's filter is made of its sliders. */
export function withFollowing(element: SlideElement, key: string, style: Values): Values {
  // For other types and other keys the very same style object comes back, not a copy.
  if (element.type !== 'image' || (key !== 'brightness' && key !== 'contrastVal')) return style
  // 100 is the neutral percentage for all three filter functions, so a missing value changes
  // nothing. A stored 0 is kept, as ?? replaces only null and undefined.
  const share = (name: string) => String(style[name] ?? 100)
  // The style passed in must already hold the new value, since it is read from there. With
  // brightness 120 and nothing else stored, brightness becomes the string '120' and filter becomes
  // brightness(120%) contrast(100%) saturate(100%). The filter is built whole each time, so
  // whatever filter was there before is replaced.
  return {
    ...style,
    [key]: share(key),
    filter: `brightness(${share('brightness')}%) contrast(${share('contrastVal')}%) saturate(${share('saturateVal')}%)`,
  }
}

/**
 * The border keys are the ones that the shape's controls use, and the presets below stay within
 * those sliders: widths of 1 and 2, radii from 16 to 28.
 */
export interface GlassPreset {
  label: string
  style: {
    backdropBlur: number
    borderColor: string
    borderWidth: number
    borderRadius: number
    backgroundColor: string
    /**
     * Left out where a preset has no shadow of its own, so a plain merge into a style keeps the
     * shadow that is there.
     */
    boxShadow?: string
  }
}
/**
 * Every background is partly transparent, with an alpha from 0.2 to 0.55, because a backdrop blur
 * can be seen only through a fill that lets it through.
 */
export const glassPresets: readonly GlassPreset[] = [
  {
    label: 'Light',
    style: {
      backdropBlur: 12,
      borderColor: 'rgba(255,255,255,0.5)',
      borderWidth: 1,
      borderRadius: 20,
      backgroundColor: 'rgba(255,255,255,0.35)',
      boxShadow: '0 8px 32px rgba(15,23,42,0.12)',
    },
  },
  {
    label: 'Dark',
    style: {
      backdropBlur: 14,
      borderColor: 'rgba(255,255,255,0.15)',
      borderWidth: 1,
      borderRadius: 20,
      backgroundColor: 'rgba(15,23,42,0.45)',
      boxShadow: '0 8px 32px rgba(15,23,42,0.3)',
    },
  },
  {
    label: 'Frosted',
    style: {
      backdropBlur: 24,
      borderColor: 'rgba(255,255,255,0.7)',
      borderWidth: 2,
      borderRadius: 28,
      backgroundColor: 'rgba(255,255,255,0.55)',
    },
  },
  {
    label: 'Tinted',
    style: {
      backdropBlur: 10,
      borderColor: 'rgba(59,130,246,0.5)',
      borderWidth: 1,
      borderRadius: 16,
      backgroundColor: 'rgba(59,130,246,0.2)',
    },
  },
]

/**
 * CSS box-shadow values: offset right, offset down, blur, color. 'Hard' has a blur of 0 and a
 * nearly opaque color, which gives it a sharp edge.
 */
export const shadowPresets: readonly (readonly [label: string, shadow: string])[] = [
  ['None', ''],
  ['Soft', '0 4px 16px rgba(15,23,42,0.15)'],
  ['Raised', '0 12px 32px rgba(15,23,42,0.22)'],
  ['Hard', '8px 8px 0 rgba(15,23,42,0.9)'],
]

/**
 * Each name but 'none' is also a key of elementMotions in slideMotions.ts, so a name added here
 * needs a motion there. The build order panel leaves out elements with 'none'.
 */
export const entranceTypes = named(
  'none',
  'fade',
  'rise',
  'fall',
  'left',
  'right',
  'zoom',
  'pop',
  'flip',
  'blur',
)
/**
 * Fewer than the entrances: 'pop', 'flip' and 'blur' are missing. The others share their entries
 * in elementMotions with the entrances of the same name.
 */
export const exitTypes = named('none', 'fade', 'rise', 'fall', 'left', 'right', 'zoom')
