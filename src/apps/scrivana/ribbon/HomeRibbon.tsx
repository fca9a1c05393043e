import type { Editor } from '@tiptap/core'
import * as text from '#core/richText/actions.ts'
import type { ToolbarItem } from '#core/richText/kit.ts'
import { Alignment, BlockStyle, TextToolbar } from '#core/richText/Toolbar.tsx'

const groups: ToolbarItem[][] = [
  [text.undo, text.redo],
  [BlockStyle],
  [text.bold, text.italic, text.underline, text.strike, text.highlight, text.link],
  [text.bulletList, text.orderedList, text.taskList, text.quote],
  [Alignment, text.clearFormatting],
]

export const HomeRibbon = ({ editor }: { editor: Editor }) => (
  <TextToolbar editor={editor} groups={groups} />
)
