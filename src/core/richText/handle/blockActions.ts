import type { Editor } from '@tiptap/core'
import { Fragment } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, TextSelection } from '@tiptap/pm/state'
import { ArrowDown, ArrowUp, CopyPlus, GripVertical, Trash2 } from 'lucide-react'
import type { TextAction } from '../kit.ts'

declare module '@tiptap/core' {
  interface EditorEvents {
    /** Asks for the menu of the block at this position. */
    openBlockMenu: { position: number }
  }
}

/** The whole blocks that the selection reaches into, by their places among the document's. */
function chosenBlocks({ doc, selection: { $from, $to } }: EditorState) {
  const first = $from.index(0)
  const last = Math.max(first, $to.depth > 0 ? $to.index(0) : $to.index(0) - 1)
  const positionOf = (index: number) => {
    let position = 0
    for (let i = 0; i < index; i++) position += doc.child(i).nodeSize
    return position
  }
  return { first, last, from: positionOf(first), to: positionOf(last + 1) }
}

function moveBlocks(editor: Editor, step: 1 | -1) {
  const { state } = editor
  const { doc, selection, tr } = state
  const { first, last, from, to } = chosenBlocks(state)
  const passed = doc.maybeChild(step < 0 ? first - 1 : last + 1)
  if (!passed) return
  // The neighbour goes to the other side, so that what moves keeps the selection and its marks.
  const [gone, place] = step < 0 ? [from - passed.nodeSize, to] : [to, from]
  tr.delete(gone, gone + passed.nodeSize)
  tr.insert(tr.mapping.map(place), passed)
  const moved = step * passed.nodeSize
  tr.setSelection(
    selection instanceof NodeSelection
      ? NodeSelection.create(tr.doc, selection.from + moved)
      : TextSelection.create(tr.doc, selection.anchor + moved, selection.head + moved),
  )
  editor.view.dispatch(tr.scrollIntoView())
}

export const moveBlockUp: TextAction = {
  label: 'Move up',
  icon: ArrowUp,
  shortcut: '⌥⇧↑',
  run: (editor) => moveBlocks(editor, -1),
  isAvailable: ({ state }) => chosenBlocks(state).first > 0,
}
export const moveBlockDown: TextAction = {
  label: 'Move down',
  icon: ArrowDown,
  shortcut: '⌥⇧↓',
  run: (editor) => moveBlocks(editor, 1),
  isAvailable: ({ state }) => chosenBlocks(state).last < state.doc.childCount - 1,
}
export const duplicateBlock: TextAction = {
  label: 'Duplicate',
  icon: CopyPlus,
  shortcut: '⌘⇧D',
  run(editor) {
    const { state, view } = editor
    const { from, to } = chosenBlocks(state)
    // Before the one that is there: the selection goes on in the second.
    view.dispatch(state.tr.insert(from, state.doc.slice(from, to).content).scrollIntoView())
  },
}
export const deleteBlock: TextAction = {
  label: 'Delete',
  icon: Trash2,
  run(editor) {
    const { state, view } = editor
    const { from, to } = chosenBlocks(state)
    const { tr, schema, doc } = state
    const isAll = from === 0 && to === doc.content.size
    tr.replaceWith(from, to, isAll ? schema.nodes.paragraph!.create() : Fragment.empty)
    tr.setSelection(TextSelection.near(tr.doc.resolve(Math.min(from, tr.doc.content.size)), 1))
    view.dispatch(tr.scrollIntoView())
    view.focus()
  },
}
export const blockMenu: TextAction = {
  label: 'Block menu',
  icon: GripVertical,
  shortcut: '⌘/',
  run: (editor) => editor.emit('openBlockMenu', { position: chosenBlocks(editor.state).from }),
}

/** Selects what a block holds, for the actions that work on a selection. */
export function selectBlock(editor: Editor, position: number): void {
  const { state, view } = editor
  const node = state.doc.nodeAt(position)
  if (!node) return
  const selection = node.isAtom
    ? NodeSelection.create(state.doc, position)
    : TextSelection.between(
        state.doc.resolve(position + 1),
        state.doc.resolve(position + node.nodeSize - 1),
      )
  view.dispatch(state.tr.setSelection(selection))
}
