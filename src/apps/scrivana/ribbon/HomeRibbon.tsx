import type { Editor } from '@tiptap/core'
import * as text from '#core/richText/actions.ts'
import { FontSizePicker } from '#core/richText/FontPickers.tsx'
import type { ToolbarItem } from '#core/richText/kit.ts'
import { Alignment, BlockStyle, TextToolbar } from '#core/richText/Toolbar.tsx'

const groups: ToolbarItem[][] = [
  [text.undo, text.redo],
  [BlockStyle, FontSizePicker],
  [text.bold, text.italic, text.underline, text.strike, text.highlight, text.link],
  [text.bulletList, text.orderedList, text.taskList, text.quote],
  [Alignment, text.clearFormatting],
]

export const HomeRibbon = ({ editor }: { editor: Editor }) => (
  <TextToolbar editor={editor} groups={groups} />
)
