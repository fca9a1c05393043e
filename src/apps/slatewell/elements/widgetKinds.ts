/*
 * Describes the data widgets of a board as plain entries: the size each starts with, its first
 * content, the component that draws it and the fields by which it is edited. Content, fields and
 * drawing are tied together only by the names of their keys. A key renamed in one place has to be
 * renamed in the others and in the drawing components, or a field would write what nobody reads.
 * First contents are made by functions, so each call gives its rows new ids.
 */
import {
  ArrowRight,
  ChartColumn,
  ChartLine,
  ChartPie,
  Gauge,
  ListChecks,
  Radar,
  TrendingDown,
  TrendingUp,
  Vote,
} from 'lucide-react'
import { newId } from './contentRows.ts'
import type { ElementKind } from './elementKind.ts'
import { Chart, Checklist, Metric, Poll, ProgressBar, RadarChart } from './widgets/dataWidgets.tsx'

/**
 * `as const` keeps the kind as the literal 'text'; as a mere string it could not tell the kinds of
 * fields apart.
 */
const title = (placeholder: string, label = 'Title') =>
  ({ kind: 'text', key: 'title', label, placeholder }) as const
/**
 * `name` is the key under which the text of a pair is stored. With 'name', the pair Speed and 80
 * becomes a row with an id, `name: 'Speed'` and `value: 80`.
 */
const points = (pairs: readonly (readonly [string, number])[], name = 'label') =>
  pairs.map(([label, value]) => ({ id: newId(), [name]: label, value }))

export const widgetKinds: readonly ElementKind[] = [
  {
    type: 'chart',
    label: 'Chart',
    icon: ChartColumn,
    width: 320,
    height: 220,
    // `chartType` is one of the values offered in the choice below, and the same as its `usual`.
    content: () => ({
      title: 'Chart',
      chartType: 'bar',
      data: points([
        ['A', 40],
        ['B', 65],
        ['C', 50],
        ['D', 80],
      ]),
    }),
    draw: Chart,
    fields: [
      title('Chart title', 'Chart Title'),
      {
        kind: 'choice',
        key: 'chartType',
        label: 'Chart Type',
        usual: 'bar',
        options: [
          { value: 'bar', label: 'Bar', icon: ChartColumn },
          { value: 'pie', label: 'Pie', icon: ChartPie },
          { value: 'line', label: 'Line', icon: ChartLine },
        ],
      },
      {
        kind: 'rows',
        key: 'data',
        label: 'Data Points',
        columns: [
          { key: 'label', label: 'Label' },
          { key: 'value', label: 'Value', type: 'number', isNarrow: true },
        ],
        addLabel: 'Add Data Point',
        // 65 is the character code of A, so a count of 4 gives E, which goes on from the four
        // points of the first content.
        newRow: (count) => ({ label: String.fromCharCode(65 + count), value: 50 }),
      },
    ],
  },
  {
    type: 'metric',
    label: 'Key figure',
    icon: TrendingUp,
    width: 220,
    height: 130,
    // The empty value is shown as a dash. No trend is set, so there is no arrow until one is
    // chosen.
    content: () => ({ title: 'Metric', value: '', change: '' }),
    draw: Metric,
    fields: [
      title('Metric name'),
      { kind: 'text', key: 'value', label: 'Value', placeholder: 'e.g. $12,450' },
      { kind: 'text', key: 'change', label: 'Change', placeholder: 'e.g. +12.5%' },
      {
        kind: 'choice',
        key: 'trend',
        label: 'Trend',
        options: [
          { value: 'up', label: 'Up', icon: TrendingUp },
          { value: 'down', label: 'Down', icon: TrendingDown },
          { value: 'flat', label: 'Flat', icon: ArrowRight },
        ],
      },
    ],
  },
  {
    type: 'progress',
    label: 'Progress',
    icon: Gauge,
    width: 280,
    height: 80,
    // The fill colour is not stored at first. The drawing then falls back to the same colour that
    // the field below names as usual, so the two have to be changed together.
    content: () => ({ label: 'Progress', percent: 40 }),
    draw: ProgressBar,
    fields: [
      { kind: 'text', key: 'label', label: 'Label', placeholder: 'Progress' },
      { kind: 'percent', key: 'percent', label: 'Percent' },
      {
        kind: 'color',
        key: 'fillColor',
        label: 'Fill Color',
        usual: '#6366f1',
        recentKey: 'slatewell-content-fill-recents',
      },
    ],
  },
  {
    type: 'radar',
    label: 'Radar',
    icon: Radar,
    width: 300,
    height: 260,
    // Axes store their text under `name` and not under `label` as chart points do, because the
    // radar drawing and the columns below read it there.
    content: () => ({
      title: 'Radar',
      axes: points(
        [
          ['Speed', 80],
          ['Quality', 65],
          ['Cost', 50],
          ['Reach', 70],
          ['Support', 60],
        ],
        'name',
      ),
    }),
    draw: RadarChart,
    fields: [
      title('Radar title'),
      {
        kind: 'rows',
        key: 'axes',
        label: 'Axes',
        columns: [
          { key: 'name', label: 'Axis name' },
          { key: 'value', label: 'Value', type: 'number', isNarrow: true },
        ],
        addLabel: 'Add Axis',
        // Counts on from the rows there are: a count of 5 gives "Axis 6".
        newRow: (count) => ({ name: `Axis ${count + 1}`, value: 70 }),
      },
    ],
  },
  {
    type: 'checklist',
    label: 'Checklist',
    icon: ListChecks,
    width: 240,
    height: 200,
    style: {
      fill: 'hsl(var(--card))',
      stroke: 'hsl(var(--border))',
      strokeWidth: 1,
      borderRadius: 10,
    },
    // Each item gets its own id, which the drawing uses as its key; items without one fall back to
    // their place.
    content: () => ({
      title: 'To-Do',
      items: [
        { id: newId(), text: 'First task', done: true },
        { id: newId(), text: 'Second task', done: false },
        { id: newId(), text: 'Third task', done: false },
      ],
    }),
    draw: Checklist,
    fields: [
      title('Checklist'),
      {
        kind: 'rows',
        key: 'items',
        label: 'Items',
        columns: [
          { key: 'checked', label: 'Done', type: 'checkbox' },
          { key: 'text', label: 'Item' },
        ],
        addLabel: 'Add Item',
        // Has the keys that the columns name. Pressing Enter in the drawn list starts an item of
        // the same form, so a new key belongs in both.
        newRow: () => ({ text: '', checked: false }),
      },
    ],
  },
  {
    type: 'poll',
    label: 'Poll',
    icon: Vote,
    width: 280,
    height: 190,
    // Options begin without votes, for which the drawing shows 0% instead of dividing by zero.
    content: () => ({
      title: '',
      options: ['Option 1', 'Option 2'].map((label) => ({ id: newId(), label, votes: 0 })),
    }),
    draw: Poll,
    fields: [
      title('Poll question', 'Question'),
      {
        kind: 'rows',
        key: 'options',
        label: 'Options',
        columns: [
          { key: 'label', label: 'Option' },
          { key: 'votes', label: 'Votes', type: 'number', isNarrow: true },
        ],
        addLabel: 'Add Option',
        // A count of 2 gives "Option 3", following the two that a new poll has.
        newRow: (count) => ({ label: `Option ${count + 1}`, votes: 0 }),
      },
    ],
  },
]
