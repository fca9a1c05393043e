import type { Row } from '#core/data/client.ts'
import { keptTable } from '#core/live/keptTable.ts'
import { mergeCell, mergePlaces } from '#lib/databases/mergeCell.ts'
import { readText } from '#lib/read.ts'
import { kinds } from '../elements/kinds.ts'

type Values = Record<string, unknown>

/** One thing on a board. What its style and content hold goes by its type (`elements/kinds.ts`). */
export type BoardElement = Omit<Row<'slatewell_elements'>, 'style' | 'content'> & {
  style: Values
  content: Values
}

const table = keptTable({
  table: 'slatewell_elements',
  scope: 'board_id',
  fields: [
    'type',
    'x',
    'y',
    'width',
    'height',
    'rotation',
    'style',
    'content',
    'z_index',
    'parent_id',
    'group_id',
    'is_locked',
    'is_visible',
  ],
  parts: { style: 1, content: 3 },
  // Or whoever returns from the train scatters what the others arranged.
  givesWay: ['x', 'y', 'width', 'height', 'rotation', 'style.*', 'type'],
  together: [['x', 'y']],
  latestWins: ['z_index', 'parent_id', 'group_id', 'is_locked', 'is_visible'],
  texts: ['content.text', 'content.title', 'content.markdown', 'content.code', 'content.*.*.text'],
  order: (a, b) => a.z_index - b.z_index,
  nameOf: ({ type, content }) => {
    const { title, text, label } = content as Values
    return (
      [title, text, label].map((name) => readText(name, '').trim()).find(Boolean) ??
      kinds.get(type)?.label
    )
  },
})

type Texts = [before: string[], own: string[], theirs: string[]]

/** Two who wrote in one place of a list, which both had found empty, find both texts. */
const bothTexts = (...[before, own, theirs]: Texts): string[] =>
  theirs.flatMap((text, i) => {
    if (own[i] === before[i] || own[i] === text) return text
    return text === before[i] ? own[i]! : [text, own[i]!]
  })

/** What stands on a board, the lowest first. */
export const keptElements = {
  ...table,
  // Points, cells and lines of a list stand in their places. Only where some came or went is it what they hold that counts.
  merge: (field: string, before: unknown, own: unknown, theirs: unknown) => {
    if (!field.startsWith('content.')) return table.merge!(field, before, own, theirs)
    const lists = [before, own, theirs].every(Array.isArray)
    if (!lists) return table.merge!(field, before, own, theirs)
    const isText = (own as unknown[]).every((item) => typeof item === 'string')
    const isOneLength =
      new Set([before, own, theirs].map((list) => (list as unknown[]).length)).size === 1
    if (!isOneLength && isText) return mergeCell(before, own, theirs)
    const merged = mergePlaces(before, own, theirs)
    return merged || !isText ? merged : { cell: bothTexts(...([before, own, theirs] as Texts)) }
  },
} as unknown as import('#core/live/listKind.ts').KeptListKind<BoardElement>
