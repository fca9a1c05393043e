/*
 * Describes the strategy and planning frameworks that can be put on a board, each with its first
 * content, its drawing and its fields. Three builders cover the shapes that recur, which are named
 * lists, rows of equal columns and four quadrants; the other kinds are written out in full.
 * `content` makes the first record, `draw` reads it from the element, and `fields` say which of
 * its keys are filled in beside the board. The three meet only through key names, so a key renamed
 * in one of them has to be renamed in the others.
 */
import {
  Blocks,
  ChartNoAxesCombined,
  CircleQuestionMark,
  Columns3,
  Fish,
  Gem,
  Grid2x2,
  Grid3x3,
  Hexagon,
  Layers,
  Link,
  Map as MapIcon,
  Mountain,
  Scale,
  ShieldAlert,
  Smile,
  Target,
  TriangleAlert,
  Users,
  Waves,
  Workflow,
} from 'lucide-react'
import { newId, numberOf } from './contentRows.ts'
import type {
  ContentColumn,
  ContentField,
  ContentList,
  DrawnProps,
  ElementKind,
} from './elementKind.ts'
import {
  emotionNames,
  Fishbone,
  FiveWhys,
  HubDiagram,
  JourneyMap,
  NineCellMatrix,
  Objectives,
  RiskMatrix,
  StrategyCanvas,
} from './frameworks/diagrams.tsx'
import { Flowchart } from './frameworks/Flowchart.tsx'
import { ListGrid, QuadrantGrid } from './frameworks/ListGrid.tsx'
import { RowTable } from './frameworks/RowTable.tsx'

const green = 'hsl(142 71% 45%)'
const red = 'hsl(0 84% 60%)'
const blue = 'hsl(217 91% 60%)'
const amber = 'hsl(45 93% 47%)'
const violet = 'hsl(262 83% 62%)'
const teal = 'hsl(180 65% 38%)'
/**
 * The order matters, since `lists` hands these out by place and starts again after the sixth. The
 * seventh list of the 7S model is therefore blue, like its first.
 */
const colors = [blue, green, amber, violet, red, teal]

/**
 * The key is fixed, so the content of a kind that uses this field keeps its title under `title`.
 * The placeholder given is the same text a new element starts with.
 */
const titleField = (placeholder: string): ContentField => ({
  kind: 'text',
  key: 'title',
  label: 'Title',
  placeholder,
})

const list = (key: string, label: string, color: string): ContentList => ({ key, label, color })
/** Lists in the colours of their places. */
const lists = (...pairs: readonly (readonly [key: string, label: string])[]): ContentList[] =>
  pairs.map(([key, label], i) => list(key, label, colors[i % colors.length]!))

/**
 * What sets one framework of lists apart from another. The keys in `lists` become keys of the
 * element's content, next to `title`, so no list may be called that.
 */
interface ListKind {
  type: string
  label: string
  icon: ElementKind['icon']
  lists: readonly ContentList[]
  size?: readonly [width: number, height: number]
  /**
   * One string for each row of the drawing, in the manner of CSS grid areas. The names are list
   * keys and a dot is an empty cell. A name that is repeated takes up more room, as a rectangle:
   * in the Lean Canvas "problem" stands in two rows and so is two rows high.
   */
  areas?: readonly string[]
  /**
   * For drawings whose lists simply follow one another in equal columns; kinds that place their
   * lists by `areas` leave it out.
   */
  columns?: number
}

/** A framework of lists: what is drawn and what is filled in come from the same names. */
const ofLists = ({
  type,
  label,
  icon,
  lists: all,
  size,
  areas,
  columns,
}: ListKind): ElementKind => ({
  type,
  label,
  icon,
  width: size?.[0] ?? 480,
  height: size?.[1] ?? 360,
  // Each call makes new empty lists, so two elements never start with the same array. Pros and
  // Cons, for instance, begins as a title with `pros: []` and `cons: []`.
  content: () => ({ title: label, ...Object.fromEntries(all.map(({ key }) => [key, []])) }),
  draw: ({ element }: DrawnProps) => (
    <ListGrid element={element} title={label} lists={all} areas={areas} columns={columns} />
  ),
  fields: [titleField(label), { kind: 'lists', lists: all }],
})

/**
 * What sets one framework of rows apart from another. The same `columns` serve the usual table and
 * the field beside the board, so a column added here turns up in both.
 */
interface RowKind {
  type: string
  label: string
  icon: ElementKind['icon']
  columns: readonly ContentColumn[]
  /**
   * Used both for the rows a new element begins with, where it gets their index, and for rows
   * added later, where it gets how many there are. Both count from 0, so the numbering runs on:
   * after three options comes `newRow(3)`, "Option 4". The id is not its concern here.
   */
  newRow: (count: number) => Record<string, unknown>
  /**
   * A last column that is worked out from the row and not stored. It is handed only to the usual
   * table, so a kind with its own `draw` gets nothing from it.
   */
  result?: Parameters<typeof RowTable>[0]['result']
  draw?: ElementKind['draw']
  size?: readonly [width: number, height: number]
  /**
   * How many rows a new element begins with.
   */
  first: number
  /**
   * Further fields, shown between the title and the rows.
   */
  more?: readonly ContentField[]
}

/** A framework whose lines have the same columns. */
const ofRows = ({
  type,
  label,
  icon,
  columns,
  newRow,
  result,
  draw,
  size,
  first,
  more = [],
}: RowKind): ElementKind => ({
  type,
  label,
  icon,
  width: size?.[0] ?? 480,
  height: size?.[1] ?? 260,
  // This is a function, not a value, because each row needs an id of its own: rows of two
  // elements, or of one list, must not share one. The id is written first, so an `id` returned by
  // `newRow` would take its place.
  content: () => ({
    title: label,
    rows: Array.from({ length: first }, (_, i) => ({ id: newId(), ...newRow(i) })),
  }),
  draw:
    draw ??
    (({ element }: DrawnProps) => (
      <RowTable element={element} title={label} columns={columns} result={result} />
    )),
  fields: [
    titleField(label),
    ...more,
    { kind: 'rows', key: 'rows', label: 'Rows', columns, addLabel: 'Add Row', newRow },
  ],
})

/**
 * The name, subtitle and colour become part of the element's content, since the drawing is given
 * only the element, a title and the words for a new item. A change to them here therefore shows in
 * elements made afterwards.
 */
const quadrant = (label: string, subtitle: string, color: string) => ({
  label,
  subtitle,
  color,
  items: [],
})

const ofQuadrants = (
  type: string,
  label: string,
  newItem: string,
  quadrants: readonly ReturnType<typeof quadrant>[],
): ElementKind => ({
  type,
  label,
  icon: Grid2x2,
  width: 480,
  height: 380,
  // The same quadrants, with the same empty `items`, are returned at each call. Whoever adds an
  // item has to build new arrays and objects, as a push into these would show up in the next
  // element too.
  content: () => ({ title: label, quadrants }),
  draw: ({ element }: DrawnProps) => (
    <QuadrantGrid element={element} title={label} newItem={newItem} />
  ),
  fields: [titleField(label)],
})

/**
 * Shared by the content, the drawing and the fields of the fishbone, so that all three speak of
 * the same six keys. Six lists use each of the six colours once.
 */
const bones = lists(
  ['people', 'People'],
  ['process', 'Process'],
  ['equipment', 'Equipment'],
  ['materials', 'Materials'],
  ['environment', 'Environment'],
  ['management', 'Management'],
)

/**
 * Signs are matched to lists by place alone. A list put in or moved needs its sign put in or moved
 * as well; the exclamation mark keeps the type checker from noticing a gap.
 */
const sevenS = lists(
  ['strategy', 'Strategy'],
  ['structure', 'Structure'],
  ['systems', 'Systems'],
  ['sharedValues', 'Shared Values'],
  ['skills', 'Skills'],
  ['style', 'Style'],
  ['staff', 'Staff'],
).map((each, i) => ({ ...each, emoji: ['🎯', '🏛️', '⚙️', '❤️', '🛠️', '🎨', '👥'][i]! }))

const number = (key: string, label: string): ContentColumn => ({
  key,
  label,
  type: 'number',
  isNarrow: true,
})

/**
 * The kinds written out in full don't fit the builders: they have a drawing of their own for
 * lists, single texts in place of lists, rows under another key than `rows`, or, as the flowchart,
 * two sets of rows.
 */
export const frameworkKinds: readonly ElementKind[] = [
  ofLists({
    type: 'swot',
    label: 'SWOT Analysis',
    icon: Grid2x2,
    lists: [
      list('strengths', 'Strengths', green),
      list('weaknesses', 'Weaknesses', red),
      list('opportunities', 'Opportunities', blue),
      list('threats', 'Threats', amber),
    ],
  }),
  ofLists({
    type: 'pestle',
    label: 'PESTLE Analysis',
    icon: Columns3,
    size: [640, 360],
    columns: 3,
    lists: lists(
      ['political', 'Political'],
      ['economic', 'Economic'],
      ['social', 'Social'],
      ['technological', 'Technological'],
      ['legal', 'Legal'],
      ['environmental', 'Environmental'],
    ),
  }),
  ofLists({
    type: 'porter',
    label: "Porter's Five Forces",
    icon: Target,
    size: [640, 420],
    areas: ['. newEntrants .', 'suppliers rivalry buyers', '. substitutes .'],
    lists: [
      list('rivalry', 'Rivalry', red),
      list('newEntrants', 'New Entrants', blue),
      list('suppliers', 'Suppliers', amber),
      list('buyers', 'Buyers', green),
      list('substitutes', 'Substitutes', violet),
    ],
  }),
  ofQuadrants('ansoff', 'Ansoff Matrix', 'New strategy', [
    quadrant('Market Penetration', 'Existing products, existing markets', '#10b981'),
    quadrant('Product Development', 'New products, existing markets', '#3b82f6'),
    quadrant('Market Development', 'Existing products, new markets', '#f59e0b'),
    quadrant('Diversification', 'New products, new markets', '#ef4444'),
  ]),
  ofLists({
    type: 'valuechain',
    label: 'Value Chain',
    icon: Link,
    size: [760, 420],
    areas: [
      'infrastructure infrastructure infrastructure infrastructure infrastructure',
      'people people technology technology procurement',
      'inbound operations outbound marketing service',
      'inbound operations outbound marketing service',
    ],
    lists: [
      list('infrastructure', 'Infrastructure', violet),
      list('people', 'Human Resources', violet),
      list('technology', 'Technology', violet),
      list('procurement', 'Procurement', violet),
      list('inbound', 'Inbound Logistics', blue),
      list('operations', 'Operations', blue),
      list('outbound', 'Outbound Logistics', blue),
      list('marketing', 'Marketing and Sales', blue),
      list('service', 'Service', blue),
    ],
  }),
  ofRows({
    type: 'vrio',
    label: 'VRIO Analysis',
    icon: Gem,
    first: 3,
    columns: [
      { key: 'resource', label: 'Resource' },
      { key: 'valuable', label: 'Valuable', type: 'checkbox' },
      { key: 'rare', label: 'Rare', type: 'checkbox' },
      { key: 'inimitable', label: 'Hard to imitate', type: 'checkbox' },
      { key: 'organized', label: 'Organised', type: 'checkbox' },
    ],
    // All answers begin as false, so a new row counts as answered "no" as soon as its resource has
    // a name.
    newRow: () => ({
      resource: '',
      valuable: false,
      rare: false,
      inimitable: false,
      organized: false,
    }),
    result: {
      label: 'Advantage',
      // The questions form a chain, and the first "no" decides. A resource that is valuable and
      // rare but easy to imitate is "Temporary", whatever `organized` says; only when the first
      // three hold does the last one choose between "Lasting" and "Unused".
      of: ({ resource, valuable, rare, inimitable, organized }) => {
        // Without this, the three empty rows of a new element would each be called a disadvantage.
        if (!resource) return ''
        // Content is unknown data, so only a real `true` counts as yes. A missing answer or a text
        // such as "yes" is a no.
        if (valuable !== true) return 'Disadvantage'
        if (rare !== true) return 'Parity'
        if (inimitable !== true) return 'Temporary'
        return organized === true ? 'Lasting' : 'Unused'
      },
    },
  }),
  ofLists({
    type: 'scorecard',
    label: 'Balanced Scorecard',
    icon: Scale,
    lists: lists(
      ['financial', 'Financial'],
      ['customer', 'Customer'],
      ['processes', 'Internal Processes'],
      ['learning', 'Learning and Growth'],
    ),
  }),
  {
    type: 'fivewhys',
    label: 'Five Whys',
    icon: CircleQuestionMark,
    width: 460,
    height: 340,
    // Only the title is stored at first. The problem, the five answers and the root cause have no
    // key until somebody writes them, so the drawing has to cope with their absence.
    content: () => ({ title: 'Five Whys' }),
    draw: FiveWhys,
    fields: [
      titleField('Five Whys'),
      ...['problem', 'why1', 'why2', 'why3', 'why4', 'why5', 'rootCause'].map(
        (key, i): ContentField => ({
          kind: 'text',
          key,
          label: i === 0 ? 'Problem' : i === 6 ? 'Root cause' : `Why ${i}`,
        }),
      ),
    ],
  },
  {
    type: 'fishbone',
    label: 'Fishbone',
    icon: Fish,
    width: 620,
    height: 340,
    // The lists are spread last, so a bone keyed `title` or `effect` would overwrite the text
    // above it.
    content: () => ({
      title: 'Fishbone',
      effect: 'Effect',
      ...Object.fromEntries(bones.map(({ key }) => [key, []])),
    }),
    draw: ({ element }) => <Fishbone element={element} lists={bones} />,
    fields: [
      titleField('Fishbone'),
      { kind: 'text', key: 'effect', label: 'Effect', placeholder: 'What it leads to' },
      { kind: 'lists', lists: bones },
    ],
  },
  ofLists({
    type: 'leancanvas',
    label: 'Lean Canvas',
    icon: Layers,
    size: [820, 480],
    areas: [
      'problem solution value advantage segments',
      'problem metrics value channels segments',
      'costs costs costs revenue revenue',
    ],
    lists: [
      list('problem', 'Problem', red),
      list('solution', 'Solution', green),
      list('metrics', 'Key Metrics', teal),
      list('value', 'Unique Value', violet),
      list('advantage', 'Unfair Advantage', amber),
      list('channels', 'Channels', blue),
      list('segments', 'Customer Segments', blue),
      list('costs', 'Cost Structure', red),
      list('revenue', 'Revenue Streams', green),
    ],
  }),
  ofLists({
    type: 'strategyDiamond',
    label: 'Strategy Diamond',
    icon: Gem,
    size: [640, 420],
    areas: ['. arenas .', 'staging logic vehicles', '. differentiators .'],
    lists: [
      list('arenas', 'Arenas', blue),
      list('vehicles', 'Vehicles', green),
      list('differentiators', 'Differentiators', violet),
      list('staging', 'Staging', amber),
      list('logic', 'Economic Logic', red),
    ],
  }),
  ofRows({
    type: 'blueOcean',
    label: 'Blue Ocean Strategy',
    icon: Waves,
    first: 5,
    size: [560, 320],
    columns: [{ key: 'factor', label: 'Factor' }, number('own', 'We'), number('others', 'Others')],
    // The count picks the example: 0 gives Price with 3 against 7, and the five first rows use up
    // the arrays. From the sixth on, where the index runs past the end, the row is "Factor" with 5
    // and 5. Keep the three arrays equally long, or an example gets a default for one of its
    // parts.
    newRow: (count) => ({
      factor: ['Price', 'Quality', 'Service', 'Range', 'Speed'][count] ?? 'Factor',
      own: [3, 8, 7, 4, 9][count] ?? 5,
      others: [7, 6, 5, 7, 4][count] ?? 5,
    }),
    draw: StrategyCanvas,
  }),
  {
    type: 'mckinsey7s',
    label: '7S Model',
    icon: Hexagon,
    width: 560,
    height: 460,
    content: () => ({
      title: '7S Model',
      ...Object.fromEntries(sevenS.map(({ key }) => [key, []])),
    }),
    // These lists carry a sign besides what a `ContentList` asks for; the field beside the board
    // gets the same array.
    draw: ({ element }) => <HubDiagram element={element} title="7S Model" lists={sevenS} />,
    fields: [titleField('7S Model'), { kind: 'lists', lists: sevenS }],
  },
  ofLists({
    type: 'tows',
    label: 'TOWS Matrix',
    icon: Grid2x2,
    lists: [
      list('so', 'Strengths × Opportunities', green),
      list('wo', 'Weaknesses × Opportunities', blue),
      list('st', 'Strengths × Threats', amber),
      list('wt', 'Weaknesses × Threats', red),
    ],
  }),
  ofLists({
    type: 'threehorizons',
    label: 'Three Horizons',
    icon: Mountain,
    size: [640, 300],
    columns: 3,
    lists: lists(
      ['horizon1', 'Horizon 1: Defend'],
      ['horizon2', 'Horizon 2: Build'],
      ['horizon3', 'Horizon 3: Explore'],
    ),
  }),
  ofLists({
    type: 'stakeholder',
    label: 'Stakeholder Map',
    icon: Users,
    lists: [
      list('satisfy', 'Keep Satisfied', amber),
      list('manage', 'Manage Closely', red),
      list('monitor', 'Monitor', blue),
      list('inform', 'Keep Informed', green),
    ],
  }),
  ofLists({
    type: 'proscons',
    label: 'Pros and Cons',
    icon: Scale,
    size: [420, 280],
    lists: [list('pros', 'Pros', green), list('cons', 'Cons', red)],
  }),
  ofQuadrants('impactEffort', 'Impact and Effort', 'New item', [
    quadrant('Quick Wins', 'High impact, low effort', '#10b981'),
    quadrant('Big Bets', 'High impact, high effort', '#3b82f6'),
    quadrant('Fill-Ins', 'Low impact, low effort', '#f59e0b'),
    quadrant('Time Sinks', 'Low impact, high effort', '#ef4444'),
  ]),
  ofLists({
    type: 'kano',
    label: 'Kano Model',
    icon: Smile,
    size: [640, 300],
    columns: 3,
    lists: lists(['basic', 'Must Be'], ['performance', 'Performance'], ['delight', 'Delight']),
  }),
  ofRows({
    type: 'decisionMatrix',
    label: 'Decision Matrix',
    icon: Grid3x3,
    first: 3,
    columns: [
      { key: 'name', label: 'Option' },
      number('value', 'Value'),
      number('fit', 'Fit'),
      number('ease', 'Ease'),
    ],
    // The names are only a start and may repeat: take one of three options away, and the next one
    // added is "Option 3" again. It is the row's id, not its name, that tells rows apart.
    newRow: (count) => ({ name: `Option ${count + 1}`, value: 3, fit: 3, ease: 3 }),
    result: {
      label: 'Total',
      // Numbers filled in by hand may be stored as text, and `numberOf` turns them into numbers
      // first; otherwise "4" + 3 + 3 would be joined into "433". A new row gives 3 + 3 + 3, shown
      // as "9".
      of: (row) => String(numberOf(row, 'value') + numberOf(row, 'fit') + numberOf(row, 'ease')),
    },
  }),
  ofRows({
    type: 'riskMatrix',
    label: 'Risk Matrix',
    icon: ShieldAlert,
    first: 2,
    size: [480, 340],
    columns: [
      { key: 'name', label: 'Risk' },
      number('likelihood', 'Likelihood'),
      number('impact', 'Impact'),
    ],
    // Each new risk has the same two values, so the two in a new matrix begin at the same
    // likelihood and impact until somebody rates them.
    newRow: (count) => ({ name: `Risk ${count + 1}`, likelihood: 3, impact: 3 }),
    draw: RiskMatrix,
  }),
  ofLists({
    type: 'priorityMatrix',
    label: 'Priority Matrix',
    icon: TriangleAlert,
    lists: [
      list('doFirst', 'Urgent and Important', red),
      list('schedule', 'Important, not Urgent', blue),
      list('delegate', 'Urgent, not Important', amber),
      list('drop', 'Neither', teal),
    ],
  }),
  ofLists({
    type: 'affinityDiagram',
    label: 'Affinity Diagram',
    icon: Blocks,
    size: [720, 320],
    columns: 4,
    lists: lists(
      ['group1', 'Theme 1'],
      ['group2', 'Theme 2'],
      ['group3', 'Theme 3'],
      ['group4', 'Theme 4'],
    ),
  }),
  ofRows({
    type: 'geMckinsey',
    label: 'Nine-Box Matrix',
    icon: Grid3x3,
    first: 2,
    size: [480, 400],
    columns: [
      { key: 'name', label: 'Business' },
      number('x', 'Strength'),
      number('y', 'Attractiveness'),
      number('size', 'Size'),
      { key: 'color', label: 'Colour', type: 'color' },
    ],
    // New businesses step down the diagonal so that they don't cover each other: the first stands
    // at 2, 2, the second at 1, 1, the third at 0, 0. The fourth is back at 2, 2, and in the first
    // colour too, as place and colour both repeat after three.
    newRow: (count) => ({
      name: `Business ${count + 1}`,
      x: 2 - (count % 3),
      y: 2 - (count % 3),
      size: 50,
      color: ['#6366f1', '#10b981', '#f59e0b'][count % 3],
    }),
    draw: NineCellMatrix,
    more: [
      { kind: 'text', key: 'axisX', label: 'Horizontal axis', placeholder: 'Business strength' },
    ],
  }),
  {
    type: 'journeymap',
    label: 'Journey Map',
    icon: MapIcon,
    width: 760,
    height: 320,
    // The signs are matched to the four names by index, so both arrays have to keep the same order
    // and length. `emotion` is a plain text that people type, which is why the label of its column
    // lists the names that are known.
    content: () => ({
      title: 'Customer Journey',
      stages: ['Discover', 'Compare', 'Buy', 'Use'].map((name, i) => ({
        id: newId(),
        name,
        emoji: ['🔍', '⚖️', '🛒', '✨'][i],
        emotion: 'neutral',
        touchpoints: [],
        painPoints: [],
      })),
    }),
    draw: JourneyMap,
    fields: [
      titleField('Customer Journey'),
      {
        kind: 'rows',
        key: 'stages',
        label: 'Stages',
        columns: [
          { key: 'name', label: 'Stage' },
          { key: 'emoji', label: 'Sign', isNarrow: true },
          { key: 'emotion', label: emotionNames.join(', ') },
          { key: 'touchpoints', label: 'Touchpoints, one a line', type: 'lines' },
          { key: 'painPoints', label: 'Pain points, one a line', type: 'lines' },
        ],
        addLabel: 'Add Stage',
        // A stage added later has the same keys as the first four except `id`, which a `rows`
        // field expects of each row. The two lists must start as arrays, since their columns are
        // of type "lines".
        newRow: () => ({
          name: 'Stage',
          emoji: '📍',
          emotion: 'neutral',
          touchpoints: [],
          painPoints: [],
        }),
      },
    ],
  },
  {
    type: 'flowchart',
    label: 'Flowchart',
    icon: Workflow,
    width: 460,
    height: 420,
    // The ids are fixed, short and readable here, unlike the random ones elsewhere, because arrows
    // refer to steps by them and people type them into "From" and "To". They need to be unique
    // only within one chart. The second step has no shape, so a drawing must allow for that.
    content: () => ({
      title: 'Flowchart',
      nodes: [
        { id: '1', label: 'Start', shape: 'oval' },
        { id: '2', label: 'Step' },
        { id: '3', label: 'Done?', shape: 'diamond' },
        { id: '4', label: 'End', shape: 'oval' },
      ],
      edges: [
        { id: 'a', from: '1', to: '2' },
        { id: 'b', from: '2', to: '3' },
        { id: 'c', from: '3', to: '4', label: 'Yes' },
      ],
    }),
    draw: Flowchart,
    fields: [
      titleField('Flowchart'),
      {
        kind: 'rows',
        key: 'nodes',
        label: 'Steps',
        columns: [
          { key: 'id', label: 'No.', isNarrow: true },
          { key: 'label', label: 'Step' },
          { key: 'shape', label: 'diamond, oval' },
        ],
        addLabel: 'Add Step',
        // This row brings its own id, as text, because `from` and `to` hold text as well. In a new
        // chart with four steps the next one is "5".
        newRow: (count) => ({ id: String(count + 1), label: 'Step', shape: '' }),
      },
      {
        kind: 'rows',
        key: 'edges',
        label: 'Arrows',
        columns: [
          { key: 'from', label: 'From', isNarrow: true },
          { key: 'to', label: 'To', isNarrow: true },
          { key: 'label', label: 'Label' },
        ],
        addLabel: 'Add Arrow',
        // Suggests the next link of a plain chain: with three arrows there, the new one goes from
        // "4" to "5". In a new chart step "5" is not there yet, so an arrow can name a step that
        // does not exist until it is added.
        newRow: (count) => ({ from: String(count + 1), to: String(count + 2), label: '' }),
      },
    ],
  },
  {
    type: 'okr',
    label: 'Objectives',
    icon: ChartNoAxesCombined,
    width: 460,
    height: 300,
    // A key result is an object with its progress, not a bare text as in the other lists. The
    // "results" column shows both in one line, so a result at 40 reads "Ship it 40%".
    content: () => ({
      title: 'Objectives and Key Results',
      objectives: [
        {
          id: newId(),
          title: 'Objective',
          keyResults: [
            { text: 'First key result', progress: 0 },
            { text: 'Second key result', progress: 0 },
          ],
        },
      ],
    }),
    draw: Objectives,
    fields: [
      titleField('Objectives and Key Results'),
      {
        kind: 'rows',
        key: 'objectives',
        label: 'Objectives',
        columns: [
          { key: 'title', label: 'Objective' },
          { key: 'keyResults', label: 'Key results, one a line: “Ship it 40%”', type: 'results' },
        ],
        addLabel: 'Add Objective',
        // Key results start empty here, while the first objective of a new element shows two as an
        // example.
        newRow: () => ({ title: 'Objective', keyResults: [] }),
      },
    ],
  },
]
