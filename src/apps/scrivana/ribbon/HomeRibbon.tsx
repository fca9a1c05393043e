import type { Editor } from '@tiptap/core'
import { IndentDecrease, IndentIncrease } from 'lucide-react'
import * as text from '#core/richText/actions.ts'
import { FontSizePicker } from '#core/richText/FontPickers.tsx'
import type { TextAction, ToolbarItem } from '#core/richText/kit.ts'
import { Alignment, BlockStyle, TextToolbar } from '#core/richText/Toolbar.tsx'

const indents: TextAction[] = [
  {
    label: 'Move out',
    icon: IndentDecrease,
    shortcut: '⌘[',
    run: (editor) => editor.chain().focus().outdent().run(),
    isAvailable: (editor) => editor.can().outdent(),
  },
  {
    label: 'Move in',
    icon: IndentIncrease,
    shortcut: '⌘]',
    run: (editor) => editor.chain().focus().indent().run(),
    isAvailable: (editor) => editor.can().indent(),
  },
]

const groups: ToolbarItem[][] = [
  [text.undo, text.redo],
  [BlockStyle, FontSizePicker],
  [text.bold, text.italic, text.underline, text.strike, text.highlight, text.link],
  [text.bulletList, text.orderedList, text.taskList, text.quote],
  [Alignment, ...indents, text.clearFormatting],
]

export const HomeRibbon = ({ editor }: { editor: Editor }) => (
  <TextToolbar editor={editor} groups={groups} />
)
