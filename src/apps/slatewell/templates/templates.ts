/*
 * Holds the ready-made templates as plain data, put together by small helpers when the module
 * loads. The lowest helper makes one shape from a place, a style and a content; others give it a
 * look, and the topmost arrange whole groups in a frame. Places are offsets from the template's
 * middle, with y growing downwards. The order of a list matters twice: the thumbnail paints later
 * shapes over earlier ones, and lines name their shapes by position.
 */
import type { Port } from '#lib/shapes/connectorPath.ts'

/** A connector of a template, between two of its shapes by their places in the list. */
export interface TemplateLine {
  /**
   * Counted from 0 in the finished list. This number decides where the line begins, not the shape
   * that holds the line, so one shape may hold the lines of a whole template.
   */
  from: number
  fromPort: Port
  to: number
  toPort: Port
  style: 'curved' | 'straight' | 'elbow'
  endArrow: 'filled' | 'none'
  color?: string
  label?: string
}

/** A shape of a template; its middle stands so far from the template's own. */
export interface TemplateShape {
  /** Connectors that go out from here, and follow when something is moved. */
  lines?: readonly TemplateLine[]
  /**
   * Decides how the shape is drawn and which fields of `style` and `content` have a meaning for
   * it.
   */
  type: string
  /**
   * Negative is left of the middle, and a negative `dy` is above it. Placing subtracts half the
   * size to get the top left corner.
   */
  dx: number
  dy: number
  width: number
  height: number
  /**
   * Left out by `single`; the thumbnail then takes an empty object.
   */
  style?: Record<string, unknown>
  content?: Record<string, unknown>
}

/**
 * One entry of the panel. Its elements also travel as JSON in a drag, so they must stay plain
 * data, without functions or dates.
 */
export interface BoardTemplate {
  /**
   * `startBoard` finds the template by this and the panel uses it as a key, so it must be unique,
   * and code that passes an id on depends on its spelling.
   */
  id: string
  name: string
  /**
   * Has to match one of `templateCategories` exactly. The type doesn't check it, and with another
   * word the template would show only under 'All'.
   */
  category: string
  elements: readonly TemplateShape[]
}

/** Under which a template travels as it is dragged. */
export const templateFormat = 'application/slatewell-template'

/** Each colour in three strengths: for headings, for notes and for the ground that they lie on. */
const hues = {
  yellow: { strong: '#b45309', note: '#fde68a', pale: '#fffbeb' },
  green: { strong: '#15803d', note: '#bbf7d0', pale: '#f0fdf4' },
  blue: { strong: '#1d4ed8', note: '#bfdbfe', pale: '#eff6ff' },
  red: { strong: '#be123c', note: '#fecdd3', pale: '#fff1f2' },
  violet: { strong: '#6d28d9', note: '#ddd6fe', pale: '#f5f3ff' },
  orange: { strong: '#c2410c', note: '#fed7aa', pale: '#fff7ed' },
} as const
/**
 * Follows from the table above, so a new colour there is allowed at once in the helpers.
 */
type Hue = keyof typeof hues

/**
 * The first two are the middle of the shape and not its corner; the last two are its full size.
 */
type Place = readonly [dx: number, dy: number, width: number, height: number]

/**
 * The helpers below build their shapes here, so the order of a place is taken apart in one spot.
 */
const at = (
  type: string,
  [dx, dy, width, height]: Place,
  style: Record<string, unknown>,
  content: Record<string, unknown>,
): TemplateShape => ({ type, dx, dy, width, height, style, content })

/**
 * The look is fixed apart from the colour. An empty text is allowed and gives a blank note to
 * write on.
 */
const note = (place: Place, text: string, hue: Hue): TemplateShape =>
  at(
    'sticky',
    place,
    {
      fill: hues[hue].note,
      fontSize: 14,
      shadowEnabled: true,
      shadowX: 0,
      shadowY: 2,
      shadowBlur: 6,
      shadowColor: 'rgba(15,23,42,0.16)',
    },
    { text },
  )

/**
 * The given style comes last, so a `fontSize` in it replaces the 14.
 */
const text = (place: Place, words: string, style: Record<string, unknown> = {}): TemplateShape =>
  at('text', place, { fontSize: 14, ...style }, { text: words })

/** A coloured bar that says what stands below it. */
const header = (place: Place, words: string, hue: Hue): TemplateShape =>
  at(
    'rectangle',
    place,
    {
      fill: hues[hue].strong,
      stroke: hues[hue].strong,
      strokeWidth: 1,
      borderRadius: 8,
      fontColor: '#ffffff',
      fontSize: 15,
      bold: true,
    },
    { text: words },
  )

/**
 * A pale area without words. It has to come before what lies on it in the list, or the thumbnail
 * paints it over the rest.
 */
const ground = (place: Place, hue: Hue): TemplateShape =>
  at(
    'rectangle',
    place,
    { fill: hues[hue].pale, stroke: hues[hue].note, strokeWidth: 1, borderRadius: 12 },
    { text: '' },
  )

/**
 * `type` is taken out of the last argument and becomes the type of the shape; what remains is
 * spread over the defaults. So `{ type: 'ellipse' }` changes only the form, while `{ fill, bold:
 * true }` replaces the pale fill and adds a field.
 */
const box = (
  place: Place,
  words: string,
  hue: Hue,
  { type = 'rectangle', ...style }: Record<string, unknown> & { type?: string } = {},
): TemplateShape =>
  at(
    type,
    place,
    {
      fill: hues[hue].pale,
      stroke: hues[hue].strong,
      strokeWidth: 2,
      borderRadius: 10,
      fontSize: 14,
      ...style,
    },
    { text: words },
  )

/** What stands in a frame moves with it, and is shown whole when the board is presented. */
const framed = (
  title: string,
  width: number,
  height: number,
  shapes: readonly TemplateShape[],
): TemplateShape[] => [
  at(
    'frame',
    [0, 0, width, height],
    { fill: '#ffffff', stroke: '#cbd5e1', strokeWidth: 1, borderRadius: 16 },
    { title },
  ),
  ...shapes,
]

/**
 * Straight with a filled arrowhead unless `look` says otherwise. As `look` is spread last, it
 * could also replace the ends.
 */
const line = (
  from: number,
  fromPort: Port,
  to: number,
  toPort: Port,
  look: Partial<TemplateLine> = {},
): TemplateLine => ({ from, fromPort, to, toPort, style: 'straight', endArrow: 'filled', ...look })

/**
 * `edge` is the space between a column's border and its content, `gap` the space between two
 * things below each other.
 */
const [edge, gap] = [16, 12]

/** Columns in which notes are gathered, each with room for more of them. */
function columns(
  title: string,
  all: readonly (readonly [heading: string, hue: Hue, notes: readonly string[]])[],
  wide = 232,
): TemplateShape[] {
  // With the usual width of 232, notes and heading are 200 wide, which leaves 16 on both sides.
  const [inner, high, noteHigh] = [wide - 2 * edge, 500, 92]
  // From one column's middle to the next, so 20 stay free between them.
  const step = wide + 20
  // The frame leaves 32 around the columns. Four of them at a step of 252 make it 1052 wide: the
  // outermost border is at 494, the frame's at 526. In height, 564 against 500 gives the same 32.
  return framed(
    title,
    all.length * step + 44,
    high + 64,
    all.flatMap(([heading, hue, notes], i) => {
      // Centres the row whatever the number of columns: four stand at -378, -126, 126 and 378, and
      // three at a step of 280 stand at -280, 0 and 280.
      const dx = (i - (all.length - 1) / 2) * step
      // Here -234. The heading reaches from there to -194, and the first note has its middle at
      // -136, with the next ones 104 lower each time. A fourth note ends at 222, within the
      // ground's 250; a fifth would stick out below.
      const top = -high / 2 + edge
      return [
        ground([dx, 0, wide, high], hue),
        header([dx, top + 20, inner, 40], heading, hue),
        ...notes.map((words, n) =>
          note(
            [dx, top + 40 + gap + noteHigh / 2 + n * (noteHigh + gap), inner, noteHigh],
            words,
            hue,
          ),
        ),
      ]
    }),
  )
}

/**
 * All lines are kept on the first shape and count through this list, 0 for the request up to 5 for
 * the question about what is missing. Putting a shape in between or moving one means numbering the
 * lines anew. The last line leads from 5 back to 1 and closes the loop; its elbow goes around the
 * diamond.
 */
const process: TemplateShape[] = [
  {
    ...box([0, -270, 170, 64], 'A request comes in', 'green', { type: 'ellipse' }),
    lines: [
      line(0, 'bottom', 1, 'top'),
      line(1, 'bottom', 2, 'top'),
      line(2, 'bottom', 3, 'top', { label: 'Yes' }),
      line(3, 'bottom', 4, 'top'),
      line(2, 'right', 5, 'left', { label: 'No' }),
      line(5, 'top', 1, 'right', { style: 'elbow' }),
    ],
  },
  box([0, -155, 190, 68], 'Look at it', 'blue'),
  box([0, -10, 170, 120], 'Is all there?', 'yellow', { type: 'diamond' }),
  box([0, 140, 190, 68], 'Do the work', 'blue'),
  box([0, 255, 170, 64], 'Done', 'violet', { type: 'ellipse' }),
  box([270, -10, 190, 68], 'Ask for what is missing', 'red'),
]

/**
 * The order gives the place: the first three go to the right from top to bottom, the last three to
 * the left. Each needs exactly two leaves, because the lines count on three shapes per branch.
 */
const branches: readonly (readonly [name: string, hue: Hue, leaves: readonly string[]])[] = [
  ['Customers', 'blue', ['Who are they?', 'What do they need?']],
  ['Product', 'green', ['What it does', 'What it leaves out']],
  ['Price', 'yellow', ['What it costs us', 'What others ask']],
  ['Team', 'violet', ['Who leads?', 'Who is missing?']],
  ['Time', 'orange', ['First version', 'Ready for all']],
  ['Risks', 'red', ['What may go wrong', 'What we do then']],
]

/** Three branches on each side, with two thoughts on each. */
const mind: TemplateShape[] = [
  {
    ...at(
      'ellipse',
      [0, 0, 220, 110],
      { fill: '#1e293b', stroke: '#1e293b', fontColor: '#ffffff', fontSize: 20, bold: true },
      { text: 'Our idea' },
    ),
    lines: branches.flatMap(([, hue], i) => {
      // Lines on the right leave a shape at its right and enter the next at its left; on the left
      // it is the other way round, so they always run outwards.
      const [out, into]: Port[] = i < 3 ? ['right', 'left'] : ['left', 'right']
      // The line takes the strong colour of its branch, the same as the branch's border.
      const look = { style: 'curved', endArrow: 'none', color: hues[hue].strong } as const
      // Place 0 is the middle, and a branch takes three places: itself and its leaves. For the
      // fifth, i is 4, so it stands at 13 and its leaves at 14 and 15. The shapes below are listed
      // in the same order and must stay so.
      const own = 1 + 3 * i
      return [
        line(0, out!, own, into!, look),
        line(own, out!, own + 1, into!, look),
        line(own, out!, own + 2, into!, look),
      ]
    }),
  },
  ...branches.flatMap(([name, hue, leaves], i) => {
    // Mirrors the horizontal offsets, and below it turns the text so that it begins or ends beside
    // its branch.
    const side = i < 3 ? 1 : -1
    // Gives -150, 0 and 150, then the same again for the left side. The leaves stand 30 above and
    // below this height.
    const dy = ((i % 3) - 1) * 150
    return [
      box([side * 280, dy, 140, 52], name, hue, {
        fill: hues[hue].note,
        borderRadius: 26,
        bold: true,
      }),
      ...leaves.map((words, n) =>
        text([side * 490, dy + (n ? 30 : -30), 170, 32], words, {
          textAlign: side > 0 ? 'left' : 'right',
          verticalAlign: 'middle',
        }),
      ),
    ]
  }),
]

/**
 * Four entries fill the arrow's length; the marks stand at a fixed step, so a fifth would lie
 * beyond its end.
 */
const quarters: readonly (readonly [when: string, what: string, hue: Hue])[] = [
  ['January', 'Talk with ten customers', 'blue'],
  ['April', 'First version for a few of them', 'green'],
  ['July', 'Open to everybody', 'yellow'],
  ['October', 'Second country', 'red'],
]
/**
 * The arrow comes before the marks, which are painted over it at the same height of -40. Its
 * points count from its own left end, so 0 to 1000 covers its whole width.
 */
const timeline = framed('Timeline', 1080, 360, [
  at(
    'arrow',
    [0, -40, 1000, 1],
    { stroke: '#64748b', strokeWidth: 4, arrowEnd: true },
    {
      points: [
        [0, 0],
        [1000, 0],
      ],
    },
  ),
  ...quarters.flatMap(([when, what, hue], i) => {
    // The marks stand at -375, -135, 105 and 345. The last note ends at 445, which leaves the
    // arrow's tip at 500 free.
    const dx = -375 + i * 240
    return [
      text([dx, -95, 200, 40], when, {
        fontSize: 20,
        bold: true,
        textAlign: 'center',
        fontColor: hues[hue].strong,
      }),
      at(
        'ellipse',
        [dx, -40, 26, 26],
        { fill: hues[hue].strong, stroke: '#ffffff', strokeWidth: 4 },
        { text: '' },
      ),
      note([dx, 65, 200, 110], what, hue),
    ]
  }),
])

/**
 * Two people for each team, no more and no fewer: the lines expect three places per team, and the
 * boxes know only a left and a right one.
 */
const teams: readonly (readonly [name: string, hue: Hue, people: readonly string[]])[] = [
  ['Product', 'blue', ['Design', 'Development']],
  ['Sales', 'green', ['New customers', 'Partners']],
  ['Operations', 'orange', ['Finance', 'People']],
]
/**
 * The lines sit on the topmost box and find the teams by their places, so the teams have to follow
 * it directly and in the same order.
 */
const organization: TemplateShape[] = [
  {
    ...box([0, -170, 200, 72], 'Management', 'violet', { fontSize: 16, bold: true }),
    lines: teams.flatMap((_, i) => {
      // Elbows without arrowheads, since the lines show who belongs where and not a direction.
      const look = { style: 'elbow', endArrow: 'none' } as const
      // As in the mind map: the third team has i 2 and stands at 7, with its people at 8 and 9.
      const own = 1 + 3 * i
      return [
        line(0, 'bottom', own, 'top', look),
        line(own, 'bottom', own + 1, 'top', look),
        line(own, 'bottom', own + 2, 'top', look),
      ]
    }),
  },
  ...teams.flatMap(([name, hue, people], i) => {
    // Teams stand at -320, 0 and 320. Their people are 75 to either side and 136 wide, so 14 stay
    // free within a team and 34 between two teams.
    const dx = (i - 1) * 320
    return [
      box([dx, -30, 180, 64], name, hue, { fill: hues[hue].note, bold: true }),
      ...people.map((who, n) => box([dx + (n ? 75 : -75), 100, 136, 56], who, hue)),
    ]
  }),
]

/**
 * Empty words are wanted: they become blank notes, so that each theme has a full square of four.
 */
const themes: readonly (readonly [name: string, hue: Hue, notes: readonly string[]])[] = [
  ['For our customers', 'yellow', ['One idea on each note', 'No idea is too small', '', '']],
  ['For ourselves', 'green', ['Build on what others wrote', '', '', '']],
  ['Something quite new', 'blue', ['What if money were no question?', '', '', '']],
]
/**
 * The title is 800 wide and centred above the themes. The lowest notes end at 199, still within
 * their ground, which ends at 230.
 */
const brainstorm = framed('Brainstorm', 1240, 500, [
  text([0, -195, 800, 48], 'What could we do?', { fontSize: 30, bold: true, textAlign: 'center' }),
  ...themes.flatMap(([name, hue, notes], i) => {
    // Grounds of 380 at a step of 400 leave 20 between them. The notes go two to a row: the fourth
    // has n 3, so it stands 90 to the right and at -5 + 140 = 135.
    const dx = (i - 1) * 400
    return [
      ground([dx, 45, 380, 370], hue),
      header([dx, -105, 348, 40], name, hue),
      ...notes.map((words, n) =>
        note([dx + (n % 2 ? 90 : -90), -5 + Math.floor(n / 2) * 140, 168, 128], words, hue),
      ),
    ]
  }),
])

/**
 * Read in rows: top left, top right, bottom left, bottom right. Impact grows upwards and effort to
 * the right, so the first is much impact for little effort. Another order would put the names in
 * the wrong fields.
 */
const quadrants: readonly (readonly [name: string, hue: Hue, example: string])[] = [
  ['Do it now', 'green', 'Answer common questions on the website'],
  ['Plan it well', 'blue', 'An app of our own'],
  ['When there is time', 'yellow', 'New colours for the newsletter'],
  ['Leave it', 'red', 'A second office'],
]
/**
 * The two labels stand outside the fields, one above them at the left and one below them at the
 * right.
 */
const impact = framed('Impact and effort', 960, 660, [
  text([-395, -300, 120, 28], '↑ Impact', { bold: true, fontColor: '#475569' }),
  text([395, 302, 120, 28], 'Effort →', {
    bold: true,
    fontColor: '#475569',
    textAlign: 'right',
  }),
  ...quadrants.flatMap(([name, hue, example], i) => {
    // An odd i goes to the right, the first two to the top: i 2 gives -228 and 143. As a field is
    // 444 by 274, a gap of 12 stays between neighbours both ways.
    const [dx, dy] = [i % 2 ? 228 : -228, i < 2 ? -143 : 143]
    return [
      ground([dx, dy, 444, 274], hue),
      text([dx - 62, dy - 107, 288, 32], name, {
        fontSize: 18,
        bold: true,
        fontColor: hues[hue].strong,
      }),
      note([dx - 116, dy + 20, 180, 120], example, hue),
    ]
  }),
])

/**
 * A template of one shape in the very middle, whose parts all come from `content`. It has no style
 * of its own.
 */
const single = (
  type: string,
  width: number,
  height: number,
  content: Record<string, unknown> = {},
): TemplateShape[] => [{ type, dx: 0, dy: 0, width, height, content }]

/** Ready-made beginnings, by what people want to do. */
export const templateCategories = ['Think', 'Plan', 'Review', 'Explain'] as const

/**
 * Shown in the panel in this order. Where `columns` gets a third argument, it is the width of a
 * column: the week takes 200 to fit five days in a frame of 1144. The stages of the journey are
 * written as short rows and turned into objects, so the order within a row matters: picture, name,
 * emotion, touchpoint, pain.
 */
export const boardTemplates: readonly BoardTemplate[] = [
  { id: 'mind-map', name: 'Mind map', category: 'Think', elements: mind },
  { id: 'brainstorm', name: 'Brainstorm', category: 'Think', elements: brainstorm },
  {
    id: 'swot',
    name: 'SWOT',
    category: 'Think',
    elements: single('swot', 720, 480, {
      title: 'SWOT Analysis',
      strengths: ['What do we do better than others?', 'What do customers praise?'],
      weaknesses: ['What costs us customers?', 'What do we lack?'],
      opportunities: ['What is changing in our favour?'],
      threats: ['Who could overtake us?'],
    }),
  },
  { id: 'impact', name: 'Impact and effort', category: 'Think', elements: impact },
  {
    id: 'kanban',
    name: 'Kanban',
    category: 'Plan',
    elements: columns('Kanban', [
      ['To do', 'violet', ['Write the announcement', 'Ask three customers', 'Book the hall']],
      ['Doing', 'blue', ['New price list', 'Pictures for the website']],
      ['To check', 'yellow', ['Terms of delivery']],
      ['Done', 'green', ['Choose a date', 'Agree on the budget']],
    ]),
  },
  {
    id: 'week',
    name: 'Week',
    category: 'Plan',
    elements: columns(
      'This week',
      [
        ['Monday', 'blue', ['Plan the week together']],
        ['Tuesday', 'green', ['']],
        ['Wednesday', 'yellow', ['']],
        ['Thursday', 'orange', ['']],
        ['Friday', 'violet', ['Show what is done']],
      ],
      200,
    ),
  },
  { id: 'timeline', name: 'Timeline', category: 'Plan', elements: timeline },
  {
    id: 'meeting',
    name: 'Meeting',
    category: 'Plan',
    elements: columns('Meeting', [
      ['Agenda', 'blue', ['What we want to decide', 'News from each team', 'Questions']],
      ['Notes', 'yellow', ['']],
      ['Decisions', 'green', ['']],
      ['Next steps', 'red', ['Who does what until when?']],
    ]),
  },
  {
    id: 'lean',
    name: 'Lean canvas',
    category: 'Plan',
    elements: single('leancanvas', 960, 560, {
      title: 'Lean Canvas',
      problem: ['The three worst problems of your customers'],
      solution: ['What solves each of them'],
      metrics: ['What shows that it works'],
      value: ['Why people should care, in one sentence'],
      advantage: ['What nobody can copy'],
      channels: ['How customers hear of you'],
      segments: ['Who needs it most'],
      costs: ['What you spend most on'],
      revenue: ['Who pays, and for what'],
    }),
  },
  {
    id: 'retro',
    name: 'Retrospective',
    category: 'Review',
    elements: columns(
      'Retrospective',
      [
        ['Went well', 'green', ['What should we keep?', '', '']],
        ['Could be better', 'red', ['What held us up?', '', '']],
        ['Ideas', 'blue', ['What do we try next?', '', '']],
      ],
      260,
    ),
  },
  {
    id: 'start-stop',
    name: 'Start, stop, continue',
    category: 'Review',
    elements: columns(
      'Start, stop, continue',
      [
        ['Start', 'green', ['What would help us?', '', '']],
        ['Stop', 'red', ['What costs more than it brings?', '', '']],
        ['Continue', 'yellow', ['What works?', '', '']],
      ],
      260,
    ),
  },
  { id: 'process', name: 'Process', category: 'Explain', elements: process },
  { id: 'organization', name: 'Organisation', category: 'Explain', elements: organization },
  {
    id: 'journey',
    name: 'Customer journey',
    category: 'Explain',
    elements: single('journeymap', 960, 270, {
      title: 'Customer Journey',
      stages: [
        ['🔍', 'Discover', 'neutral', 'Hears of us from a friend', 'Finds too much at once'],
        ['⚖️', 'Compare', 'sad', 'Reads prices and reviews', 'Can’t see what is included'],
        ['🛒', 'Buy', 'happy', 'Orders on the website', 'Has to make an account'],
        ['✨', 'Use', 'happy', 'First message from the team', 'Doesn’t know where to begin'],
      ].map(([emoji, name, emotion, touchpoint, pain], i) => ({
        id: `stage-${i + 1}`,
        emoji,
        name,
        emotion,
        touchpoints: [touchpoint],
        painPoints: [pain],
      })),
    }),
  },
]
