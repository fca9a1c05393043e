import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

interface Found {
  wanted: string
  matches: { from: number; to: number }[]
  /** The match that stands out, counted from 0. */
  current: number
  marks: DecorationSet
}

const key = new PluginKey<Found>('find')
const nothing: Found = { wanted: '', matches: [], current: 0, marks: DecorationSet.empty }

export const foundIn = (state: EditorState): Found => key.getState(state) ?? nothing

/** Where a text stands in a document, in capitals or not, also where it is bold in part. */
export function findText(doc: Node, wanted: string): Found['matches'] {
  const matches: Found['matches'] = []
  if (!wanted) return matches
  // Looked at from each letter, so that places which overlap are all found.
  const pattern = new RegExp(`(?=(${wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}))`, 'giu')
  doc.descendants((node, position) => {
    if (!node.isTextblock) return true
    // One letter for each other thing in the line keeps the count.
    const text = node.textBetween(0, node.content.size, undefined, '\ufffc')
    for (const { index, 1: match = '' } of text.matchAll(pattern)) {
      const from = position + 1 + index
      matches.push({ from, to: from + match.length })
    }
    return false
  })
  return matches
}

const show = (doc: Node, found: Omit<Found, 'marks'>): Found => ({
  ...found,
  marks: DecorationSet.create(
    doc,
    found.matches.map(({ from, to }, i) =>
      Decoration.inline(from, to, { class: i === found.current ? 'found found-current' : 'found' }),
    ),
  ),
})

/** Highlights a text wherever it stands and shows the first place after the caret; '' ends it. */
export function find(editor: Editor, wanted: string): void {
  const { doc, selection } = editor.state
  const matches = findText(doc, wanted)
  const next = matches.findIndex(({ from }) => from >= selection.from)
  goTo(editor, { wanted, matches, current: Math.max(0, next) })
}

export function findNext(editor: Editor, step: 1 | -1 = 1): void {
  const { wanted, matches, current } = foundIn(editor.state)
  const { length } = matches
  if (length > 0) goTo(editor, { wanted, matches, current: (current + step + length) % length })
}

function goTo(editor: Editor, found: Omit<Found, 'marks'>) {
  const { state, view } = editor
  const transaction = state.tr.setMeta(key, show(state.doc, found))
  const match = found.matches[found.current]
  // The selection moves along, so that the text goes on from there when the search is closed.
  if (match) transaction.setSelection(TextSelection.create(state.doc, match.from, match.to))
  view.dispatch(transaction)
  view.dom.querySelector('.found-current')?.scrollIntoView({ block: 'center' })
}

/** Puts a text in the place that stands out, and goes on to the next. */
export function replaceFound(editor: Editor, text: string): void {
  const { matches, current } = foundIn(editor.state)
  const match = matches[current]
  if (!match || !editor.isEditable) return
  editor.view.dispatch(replaceIn(editor.state.tr, match, text))
  findNext(editor, 1)
  findNext(editor, -1)
}

/** Puts a text in every place at once, to be undone at once, and says how many there were. */
export function replaceAll(editor: Editor, text: string): number {
  const { matches } = foundIn(editor.state)
  // Places can overlap, as "aa" does in "aaa"; of those the first counts.
  const apart: Found['matches'] = []
  for (const match of matches) if (match.from >= (apart.at(-1)?.to ?? 0)) apart.push(match)
  if (apart.length === 0 || !editor.isEditable) return 0
  const transaction = editor.state.tr
  for (const match of apart.toReversed()) replaceIn(transaction, match, text)
  editor.view.dispatch(transaction)
  return apart.length
}

/** The new words look like those they stand for. */
const replaceIn = (
  transaction: Transaction,
  { from, to }: Found['matches'][number],
  text: string,
) => (text ? transaction.insertText(text, from, to) : transaction.delete(from, to))

export const Find = Extension.create({
  name: 'find',
  addProseMirrorPlugins: () => [
    new Plugin<Found>({
      key,
      state: {
        init: () => nothing,
        apply(transaction, before) {
          const asked = transaction.getMeta(key) as Found | undefined
          if (asked) return asked
          if (!transaction.docChanged || !before.wanted) return before
          const matches = findText(transaction.doc, before.wanted)
          const current = Math.max(0, Math.min(before.current, matches.length - 1))
          return show(transaction.doc, { wanted: before.wanted, matches, current })
        },
      },
      props: { decorations: (state) => foundIn(state).marks },
    }),
  ],
})
