import { type Editor, Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'

/** How deep the innermost node of a type stands around a place; 0 where there is none. */
function depthIn(place: ResolvedPos, type: string): number {
  let { depth } = place
  while (depth > 0 && place.node(depth).type.name !== type) depth -= 1
  return depth
}

/** From the title on into what it opens, or below a toggle that is closed. */
function leaveSummary({ state, view }: Editor): boolean {
  const { $from, empty } = state.selection
  const depth = depthIn($from, 'toggleSummary')
  if (!depth || !empty || !$from.parent.isTextblock) return false
  const toggle = $from.node(depth - 1)
  const { tr, schema } = state
  const rest = $from.parent.content.cut($from.parentOffset)
  const isOpen = toggle.attrs.expanded !== false
  const first = toggle.child(1).firstChild
  if (isOpen && rest.size === 0 && first?.isTextblock && first.content.size === 0) {
    // Its first line is still waiting.
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, $from.after(depth) + 2)))
    return true
  }
  tr.delete($from.pos, $from.end())
  const place = tr.mapping.map($from.after(isOpen ? depth : depth - 1)) + (isOpen ? 1 : 0)
  tr.insert(place, schema.nodes.paragraph!.create(null, rest))
  tr.setSelection(TextSelection.create(tr.doc, place + 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

/** An empty line at the end leads out of the toggle. */
function leaveContent({ state, view }: Editor): boolean {
  const { $from, empty } = state.selection
  const depth = depthIn($from, 'toggleContent')
  if (!depth || !empty || $from.depth !== depth + 1 || $from.parent.content.size > 0) return false
  const content = $from.node(depth)
  if (content.childCount < 2 || $from.index(depth) !== content.childCount - 1) return false
  const { tr, schema } = state
  const below = $from.after(depth - 1)
  tr.delete($from.before(), $from.after())
  const place = tr.mapping.map(below)
  tr.insert(place, schema.nodes.paragraph!.create())
  tr.setSelection(TextSelection.create(tr.doc, place + 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

/** Backspace at the very start leaves the lines and takes the toggle away. */
function openUp({ state, view }: Editor): boolean {
  const { $from, empty } = state.selection
  const depth = depthIn($from, 'toggleSummary')
  if (!depth || !empty || $from.pos !== $from.start(depth) + 1) return false
  const toggle = $from.node(depth - 1)
  const [summary, content] = [toggle.child(0), toggle.child(1)]
  const isBare = content.childCount === 1 && content.child(0).content.size === 0
  const { tr } = state
  const start = $from.before(depth - 1)
  const lines = isBare ? summary.content : summary.content.append(content.content)
  tr.replaceWith(start, start + toggle.nodeSize, lines)
  tr.setSelection(TextSelection.create(tr.doc, start + 1))
  view.dispatch(tr.scrollIntoView())
  return true
}

export const ToggleKeys = Extension.create({
  name: 'toggleKeys',
  // Before the keys of plain paragraphs.
  priority: 150,
  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) => leaveSummary(editor) || leaveContent(editor),
    Backspace: ({ editor }) => openUp(editor),
  }),
})
