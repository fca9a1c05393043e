import type { Port } from '#lib/shapes/connectorPath.ts'

/** A connector of a template, between two of its shapes by their places in the list. */
export interface TemplateLine {
  from: number
  fromPort: Port
  to: number
  toPort: Port
  style: 'curved' | 'straight' | 'elbow'
  endArrow: 'filled' | 'none'
}

/** A shape of a template; its middle stands so far from the template's own. */
export interface TemplateShape {
  /** Connectors that go out from here, and follow when something is moved. */
  lines?: readonly TemplateLine[]
  type: string
  dx: number
  dy: number
  width: number
  height: number
  style?: Record<string, unknown>
  content?: Record<string, unknown>
}

export interface BoardTemplate {
  id: string
  name: string
  category: string
  elements: readonly TemplateShape[]
}

/** Under which a template travels as it is dragged. */
export const templateFormat = 'application/slatewell-template'

const note = (dx: number, dy: number, text: string, fill = '#fef3c7'): TemplateShape => ({
  type: 'sticky',
  dx,
  dy,
  width: 160,
  height: 110,
  style: { fill, fontSize: 14 },
  content: { text },
})

const box = (
  dx: number,
  dy: number,
  text: string,
  fill = '#dbeafe',
  stroke = '#3b82f6',
  type = 'rectangle',
): TemplateShape => ({
  type,
  dx,
  dy,
  width: 160,
  height: type === 'diamond' ? 110 : 64,
  style: { fill, stroke, strokeWidth: 2, borderRadius: 8 },
  content: { text },
})

const heading = (dx: number, dy: number, text: string, width = 220): TemplateShape => ({
  type: 'text',
  dx,
  dy,
  width,
  height: 36,
  style: { fontSize: 20, bold: true, textAlign: 'center' },
  content: { text },
})

const line = (
  from: number,
  fromPort: Port,
  to: number,
  toPort: Port,
  look: Partial<TemplateLine> = {},
): TemplateLine => ({ from, fromPort, to, toPort, style: 'straight', endArrow: 'filled', ...look })

/** Columns in which notes are gathered. */
const columns = (
  titles: readonly (readonly [title: string, fill: string, hint: string])[],
): TemplateShape[] =>
  titles.flatMap(([title, fill, hint], i) => {
    const dx = (i - (titles.length - 1) / 2) * 240
    return [
      {
        type: 'rectangle',
        dx,
        dy: 0,
        width: 220,
        height: 480,
        style: { fill: '#f8fafc', stroke: '#e2e8f0', strokeWidth: 1, borderRadius: 12 },
        content: { text: '' },
      },
      {
        ...heading(dx, -205, title, 200),
        style: { fontSize: 18, bold: true, textAlign: 'center', fontColor: '#1e293b' },
      },
      note(dx, -110, hint, fill),
    ]
  })

const process: TemplateShape[] = [
  {
    ...box(0, -240, 'Start', '#dcfce7', '#22c55e', 'ellipse'),
    lines: [
      ...[0, 1, 2, 3].map((step) => line(step, 'bottom', step + 1, 'top')),
      line(2, 'right', 5, 'left'),
    ],
  },
  box(0, -140, 'Step'),
  box(0, -20, 'Good?', '#fef3c7', '#f59e0b', 'diamond'),
  box(0, 102, 'Next step'),
  box(0, 200, 'End', '#fee2e2', '#ef4444', 'ellipse'),
  box(220, -20, 'Do it again'),
]

const branches: readonly (readonly [
  dx: number,
  dy: number,
  fill: string,
  out: Port,
  into: Port,
])[] = [
  [290, 0, '#dbeafe', 'right', 'left'],
  [145, 165, '#dcfce7', 'bottom', 'top'],
  [-145, 165, '#fef3c7', 'bottom', 'top'],
  [-290, 0, '#fce7f3', 'left', 'right'],
  [-145, -165, '#f3e8ff', 'top', 'bottom'],
  [145, -165, '#ffedd5', 'top', 'bottom'],
]
const mind: TemplateShape[] = [
  {
    ...box(0, 0, 'Main idea', '#3b82f6', '#2563eb', 'ellipse'),
    width: 200,
    height: 100,
    lines: branches.map(([, , , out, into], i) =>
      line(0, out, i + 1, into, { style: 'curved', endArrow: 'none' }),
    ),
  },
  ...branches.map(([dx, dy, fill], i) => box(dx, dy, `Branch ${i + 1}`, fill, '#94a3b8')),
]

const timeline: TemplateShape[] = [
  {
    type: 'arrow',
    dx: 0,
    dy: 0,
    width: 900,
    height: 1,
    style: { stroke: '#64748b', strokeWidth: 4 },
    content: {
      points: [
        [0, 0],
        [900, 0],
      ],
    },
  },
  ...['First', 'Second', 'Third', 'Fourth'].flatMap((quarter, i): TemplateShape[] => {
    const dx = -330 + i * 220
    return [
      {
        type: 'ellipse',
        dx,
        dy: 0,
        width: 24,
        height: 24,
        style: { fill: '#3b82f6', stroke: '#ffffff', strokeWidth: 3 },
        content: { text: '' },
      },
      note(
        dx,
        i % 2 ? 95 : -95,
        `${quarter} quarter`,
        ['#dbeafe', '#dcfce7', '#fef3c7', '#fce7f3'][i],
      ),
    ]
  }),
]

const organization: TemplateShape[] = [
  {
    ...box(0, -130, 'Lead', '#dbeafe'),
    lines: [1, 2, 3].map((team) =>
      line(0, 'bottom', team, 'top', { style: 'elbow', endArrow: 'none' }),
    ),
  },
  ...[-200, 0, 200].map((dx) => box(dx, 0, 'Team', '#dcfce7', '#22c55e')),
]

const single = (
  type: string,
  width: number,
  height: number,
  content: Record<string, unknown> = {},
): TemplateShape[] => [{ type, dx: 0, dy: 0, width, height, content }]

/** Ready-made beginnings, by what people want to do. */
export const templateCategories = ['Think', 'Plan', 'Review', 'Explain'] as const

export const boardTemplates: readonly BoardTemplate[] = [
  { id: 'mind-map', name: 'Mind map', category: 'Think', elements: mind },
  {
    id: 'brainstorm',
    name: 'Brainstorm',
    category: 'Think',
    elements: [
      heading(0, -220, 'What could we do?', 420),
      ...[0, 1, 2, 3, 4, 5, 6, 7, 8].map((i) =>
        note(
          -180 + (i % 3) * 180,
          -110 + Math.floor(i / 3) * 130,
          '',
          ['#fef3c7', '#dcfce7', '#dbeafe'][i % 3],
        ),
      ),
    ],
  },
  {
    id: 'swot',
    name: 'SWOT',
    category: 'Think',
    elements: single('swot', 520, 400, {
      title: 'SWOT Analysis',
      strengths: [],
      weaknesses: [],
      opportunities: [],
      threats: [],
    }),
  },
  {
    id: 'kanban',
    name: 'Kanban',
    category: 'Plan',
    elements: columns([
      ['To do', '#fef3c7', 'A task'],
      ['Doing', '#dbeafe', 'In work'],
      ['Done', '#dcfce7', 'Finished'],
    ]),
  },
  { id: 'timeline', name: 'Timeline', category: 'Plan', elements: timeline },
  {
    id: 'lean',
    name: 'Lean canvas',
    category: 'Plan',
    elements: single('leancanvas', 820, 480, { title: 'Lean Canvas' }),
  },
  {
    id: 'retro',
    name: 'Retrospective',
    category: 'Review',
    elements: columns([
      ['Went well', '#dcfce7', 'Keep this'],
      ['Could be better', '#fee2e2', 'Change this'],
      ['Ideas', '#dbeafe', 'Try this'],
    ]),
  },
  {
    id: 'start-stop',
    name: 'Start, stop, continue',
    category: 'Review',
    elements: columns([
      ['Start', '#dcfce7', 'New'],
      ['Stop', '#fee2e2', 'No more'],
      ['Continue', '#fef3c7', 'As before'],
    ]),
  },
  { id: 'process', name: 'Process', category: 'Explain', elements: process },
  { id: 'organization', name: 'Organisation', category: 'Explain', elements: organization },
]
