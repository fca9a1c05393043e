import { Sparkles } from 'lucide-react'
import type { TextAction } from '#core/richText/kit.ts'

declare module '@tiptap/core' {
  interface EditorEvents {
    /** Asks for help with what is marked. */
    askAi: undefined
  }
}

export const askAi: TextAction = {
  label: 'Ask AI',
  icon: Sparkles,
  words: 'assistant write improve translate summarize brainstorm',
  shortcut: '⌘⇧J',
  run: (editor) => editor.emit('askAi', undefined),
}
