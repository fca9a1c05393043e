import type { Editor } from '@tiptap/core'
import { insertBelow } from '#core/ai/putAnswer.ts'
import { answerDocument } from './answerDocument.ts'

/** Puts an answer below the block in which the caret stands, or below the last one that is marked. */
export const insertAnswer = (editor: Editor, markdown: string): void =>
  insertBelow(editor, editor.state.selection.to, answerDocument(markdown).content ?? [])
