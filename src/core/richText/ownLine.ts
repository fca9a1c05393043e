import type { Command } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'

/**
 * Brings the caret onto an empty line of its own, so that the block which is put in there cuts no sentence
 * in two: above a line that it stands at the beginning of, else below it. What is selected stays.
 */
export const ownLine: Command = ({ tr, state }) => {
  const { $to, empty } = tr.selection
  const line = $to.parent
  const type = state.schema.nodes.paragraph
  if (!type || !line.isTextblock || line.content.size === 0 || $to.depth === 0) return true
  const isAbove = empty && $to.parentOffset === 0
  const index = $to.index(-1) + (isAbove ? 0 : 1)
  if (!$to.node(-1).canReplaceWith(index, index, type)) return true
  const place = isAbove ? $to.before() : $to.after()
  tr.insert(place, type.create()).setSelection(TextSelection.create(tr.doc, place + 1))
  return true
}
