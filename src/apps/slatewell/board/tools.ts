/*
 * Builds the lists of tools that a board offers: the main ones, the optional ones with their
 * default state, the shapes and the widgets. Labels and icons of the widgets and of most shapes
 * are read from `kinds`; the rest are written out here. Groups are made first and then flattened
 * into the `tools` of their category, so both hold the same objects. All of it happens once, when
 * the module loads, so `kinds` and `widgetTypes` must be filled by then.
 */
import {
  ArrowUpRight,
  Eraser,
  Frame,
  Highlighter,
  Lasso,
  type LucideIcon,
  MessageSquarePlus,
  Minus,
  MousePointer2,
  Pencil,
  Pipette,
  Shapes,
  StickyNote,
  Type,
} from 'lucide-react'
import type { ElementKind } from '../elements/elementKind.ts'
import { kinds, widgetTypes } from '../elements/kinds.ts'

export interface BoardTool {
  id: string
  label: string
  icon: LucideIcon
  /** The key that takes it in hand. */
  key?: string
}

export interface ToolCategory {
  label: string
  icon: LucideIcon
  color: string
  tools: readonly BoardTool[]
  subcategories?: readonly { label: string; tools: readonly BoardTool[] }[]
}

/**
 * The type doubles as the tool's id, so the kind can be found again from the tool in hand. The
 * cast silences the compiler only: a type that `kinds` does not know throws here while the module
 * loads. Without a key the property is left out altogether.
 */
const ofKind = (type: string, key?: string): BoardTool => {
  const { label, icon } = kinds.get(type) as ElementKind & { icon: LucideIcon }
  return { id: type, label, icon, ...(key && { key }) }
}

export const selectTool: BoardTool = {
  id: 'select',
  label: 'Select',
  icon: MousePointer2,
  key: 'v',
}

/** The tools that are always at hand. */
export const mainTools: readonly BoardTool[] = [
  selectTool,
  { id: 'sticky', label: 'Sticky note', icon: StickyNote, key: 'n' },
  { id: 'text', label: 'Text', icon: Type, key: 't' },
  { id: 'pen', label: 'Pen', icon: Pencil, key: 'p' },
  { id: 'frame', label: 'Frame', icon: Frame, key: 'f' },
]

/** Those that people switch on in the settings of the board. */
export const optionalTools: readonly (BoardTool & { description: string; isOn: boolean })[] = [
  {
    id: 'marker',
    label: 'Highlighter',
    icon: Highlighter,
    key: 'm',
    description: 'Marks what lies below it',
    isOn: false,
  },
  {
    id: 'eraser',
    label: 'Eraser',
    icon: Eraser,
    key: 'e',
    description: 'Sweeps elements away',
    isOn: true,
  },
  {
    id: 'lasso',
    label: 'Lasso',
    icon: Lasso,
    key: 'q',
    description: 'Selects what you draw around',
    isOn: false,
  },
  {
    id: 'eyedropper',
    label: 'Copy a style',
    icon: Pipette,
    description: 'Takes the look of an element',
    isOn: false,
  },
  {
    id: 'comment',
    label: 'Comment',
    icon: MessageSquarePlus,
    key: 'c',
    description: 'Pins a comment to a place',
    isOn: true,
  },
]

const flowchart = [
  'document',
  'predefined',
  'delay',
  'parallelogram',
  'cylinder',
  'trapezoid',
  'cross',
]
const basic = ['rectangle', 'ellipse', 'diamond', 'triangle', 'star', 'hexagon']
/**
 * Looked up by type for the basic shapes: `keys.ellipse` gives 'o', while `keys.star` is undefined
 * and that tool gets no key.
 */
const keys: Record<string, string> = { rectangle: 'r', ellipse: 'o', diamond: 'd' }

const lines: BoardTool[] = [
  { id: 'arrow', label: 'Arrow', icon: ArrowUpRight, key: 'a' },
  { id: 'line', label: 'Line', icon: Minus, key: 'l' },
]
const shapeGroups = [
  { label: 'Basic', tools: basic.map((type) => ofKind(type, keys[type])) },
  { label: 'Lines', tools: lines },
  { label: 'Flowchart', tools: flowchart.map((type) => ofKind(type)) },
]

export const shapeTools: ToolCategory = {
  label: 'Shapes',
  icon: Shapes,
  color: '#3b82f6',
  tools: shapeGroups.flatMap(({ tools }) => tools),
  subcategories: shapeGroups,
}

const data = ['chart', 'metric', 'progress', 'radar', 'poll']
const content = ['table', 'checklist', 'note', 'code', 'callout', 'embed', 'sticker']
const planning = ['flowchart', 'journeymap', 'okr', 'affinityDiagram', 'fivewhys', 'fishbone']
/**
 * Takes in whatever the three lists above do not name, so a new widget type turns up under
 * Strategy until it is added to one of them.
 */
const strategy = [...widgetTypes].filter(
  (type) => ![...data, ...content, ...planning].includes(type),
)

const widgetGroups = [
  { label: 'Content', tools: content.map((type) => ofKind(type)) },
  { label: 'Figures', tools: data.map((type) => ofKind(type)) },
  { label: 'Planning', tools: planning.map((type) => ofKind(type)) },
  { label: 'Strategy', tools: strategy.map((type) => ofKind(type)) },
]

export const widgetTools: ToolCategory = {
  label: 'Widgets',
  icon: ofKind('chart').icon,
  color: '#8b5cf6',
  tools: widgetGroups.flatMap(({ tools }) => tools),
  subcategories: widgetGroups,
}

/**
 * Each entry becomes a command named after its id, such as `tool.pen`, so an id must not occur
 * twice across the four lists.
 */
export const allTools: readonly BoardTool[] = [
  ...mainTools,
  ...optionalTools,
  ...shapeTools.tools,
  ...widgetTools.tools,
]
