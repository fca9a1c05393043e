import type { Editor } from '@tiptap/core'
import { answerDocument } from './answerDocument.ts'

/** Puts an answer below the block in which the caret stands, or below the last one that is marked. */
export function insertBelow(editor: Editor, markdown: string): void {
  const { $to } = editor.state.selection
  const place = $to.depth > 0 ? $to.after(1) : editor.state.doc.content.size
  editor
    .chain()
    .insertContentAt(place, answerDocument(markdown).content ?? [])
    .focus()
    .scrollIntoView()
    .run()
}

/** Puts an answer in place of a passage. One that is a single paragraph stays in the passage's line. */
export function replacePassage(
  editor: Editor,
  passage: { from: number; to: number },
  markdown: string,
): void {
  const content = answerDocument(markdown).content ?? []
  const [only] = content
  const isLine = content.length === 1 && only?.type === 'paragraph'
  editor
    .chain()
    .focus()
    .insertContentAt(passage, isLine ? (only.content ?? []) : content)
    .run()
}
