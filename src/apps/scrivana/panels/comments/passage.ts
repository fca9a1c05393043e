import type { Editor } from '@tiptap/core'
import type { TextRange } from '#core/talk/comments.ts'

export interface Passage extends TextRange {
  text: string
}

/** What is selected in the text, if anything. */
export function selectedPassage({ state }: Editor): Passage | undefined {
  const { from, to, empty } = state.selection
  return empty ? undefined : { from, to, text: state.doc.textBetween(from, to) }
}

/**
 * Where a commented passage stands now: in its old place if its words are still there, else the nearest
 * place that has them. The text above it may have grown or shrunk since.
 */
export function findPassage({ state: { doc } }: Editor, passage: Passage): TextRange | undefined {
  const { from, to, text } = passage
  const isAt = (start: number, end: number) =>
    start >= 0 && end <= doc.content.size && doc.textBetween(start, end) === text
  if (isAt(from, to)) return { from, to }
  // Each letter with its position, since blocks and single things count between them.
  let letters = ''
  const places: number[] = []
  doc.descendants((node, position) => {
    for (let i = 0; i < (node.text?.length ?? 0); i++) places.push(position + i)
    letters += node.text ?? ''
  })
  let best: TextRange | undefined
  for (let i = letters.indexOf(text); text && i >= 0; i = letters.indexOf(text, i + 1)) {
    const found = { from: places[i]!, to: places[i + text.length - 1]! + 1 }
    if (!best || Math.abs(found.from - from) < Math.abs(best.from - from)) best = found
  }
  return best
}

/** Leads to a commented passage. One that was deleted leaves the selection as it is. */
export function goToPassage(editor: Editor, passage: Passage): void {
  const found = findPassage(editor, passage)
  if (found) editor.chain().focus().setTextSelection(found).scrollIntoView().run()
}
