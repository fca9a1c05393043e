import type { Editor } from '@tiptap/core'
import {
  AlignCenter,
  AlignJustify,
  AlignLeft,
  AlignRight,
  Bold,
  Code,
  Heading1,
  Heading2,
  Heading3,
  Highlighter,
  ImagePlus,
  Italic,
  Link,
  List,
  ListChecks,
  ListOrdered,
  type LucideIcon,
  Minus,
  Pilcrow,
  Quote,
  Redo2,
  RemoveFormatting,
  Search,
  SquareCode,
  Strikethrough,
  Table,
  Underline,
  Undo2,
} from 'lucide-react'
import { isChosen } from './blockChoice.ts'
import type { TextAction } from './kit.ts'
import { ownLine } from './ownLine.ts'
import './panels.ts'

export const undo: TextAction = {
  label: 'Undo',
  icon: Undo2,
  shortcut: '⌘Z',
  run: (editor) => editor.chain().focus().undo().run(),
  isAvailable: (editor) => editor.can().undo(),
}
export const redo: TextAction = {
  label: 'Redo',
  icon: Redo2,
  shortcut: '⌘⇧Z',
  run: (editor) => editor.chain().focus().redo().run(),
  isAvailable: (editor) => editor.can().redo(),
}

export const paragraph: TextAction = {
  label: 'Text',
  icon: Pilcrow,
  words: 'paragraph plain normal',
  shortcut: '⌘⌥0',
  makes: 'paragraph',
  run: (editor) => editor.chain().focus().setParagraph().run(),
  isActive: (editor) => editor.isActive('paragraph'),
}
const heading = (level: 1 | 2 | 3, label: string, icon: LucideIcon): TextAction => ({
  label,
  icon,
  words: `title h${level}`,
  shortcut: `⌘⌥${level}`,
  makes: 'heading',
  block: `heading${level}`,
  run: (editor) => editor.chain().focus().toggleHeading({ level }).run(),
  isActive: (editor) => editor.isActive('heading', { level }),
})
export const heading1 = heading(1, 'Heading 1', Heading1)
export const heading2 = heading(2, 'Heading 2', Heading2)
export const heading3 = heading(3, 'Heading 3', Heading3)

const mark = (name: string, label: string, icon: LucideIcon, shortcut: string): TextAction => ({
  label,
  icon,
  shortcut,
  makes: name,
  run: (editor) => editor.chain().focus().toggleMark(name).run(),
  isActive: (editor) => editor.isActive(name),
  isAvailable: (editor) => editor.can().toggleMark(name),
})
export const bold = mark('bold', 'Bold', Bold, '⌘B')
export const italic = mark('italic', 'Italic', Italic, '⌘I')
export const underline = mark('underline', 'Underline', Underline, '⌘U')
export const strike = mark('strike', 'Strikethrough', Strikethrough, '⌘⇧S')
export const code = mark('code', 'Code', Code, '⌘E')
export const highlight = mark('highlight', 'Highlight', Highlighter, '⌘⇧H')

export const clearFormatting: TextAction = {
  label: 'Clear formatting',
  icon: RemoveFormatting,
  run: (editor) => editor.chain().focus().unsetAllMarks().run(),
}
export const link: TextAction = {
  label: 'Link',
  icon: Link,
  shortcut: '⌘K',
  makes: 'link',
  run: (editor) => editor.emit('openPanel', 'link'),
  isActive: (editor) => editor.isActive('link'),
}
export const find: TextAction = {
  label: 'Find',
  icon: Search,
  shortcut: '⌘F',
  run: (editor) => editor.emit('openPanel', 'find'),
}

export const bulletList: TextAction = {
  label: 'Bulleted list',
  icon: List,
  words: 'points unordered ul',
  shortcut: '⌘⇧8',
  makes: 'bulletList',
  run: (editor) => editor.chain().focus().toggleBulletList().run(),
  isActive: (editor) => editor.isActive('bulletList'),
}
export const orderedList: TextAction = {
  label: 'Numbered list',
  icon: ListOrdered,
  words: 'ordered ol',
  shortcut: '⌘⇧7',
  makes: 'orderedList',
  run: (editor) => editor.chain().focus().toggleOrderedList().run(),
  isActive: (editor) => editor.isActive('orderedList'),
}
export const taskList: TextAction = {
  label: 'To-do list',
  icon: ListChecks,
  words: 'task checkbox checklist todo',
  shortcut: '⌘⇧9',
  makes: 'taskList',
  run: (editor) => editor.chain().focus().toggleTaskList().run(),
  isActive: (editor) => editor.isActive('taskList'),
}
export const quote: TextAction = {
  label: 'Quote',
  icon: Quote,
  words: 'blockquote citation',
  shortcut: '⌘⇧B',
  makes: 'blockquote',
  run: (editor) => editor.chain().focus().toggleBlockquote().run(),
  isActive: (editor) => editor.isActive('blockquote'),
}
export const codeBlock: TextAction = {
  label: 'Code block',
  icon: SquareCode,
  words: 'source program',
  shortcut: '⌘⌥C',
  makes: 'codeBlock',
  run: (editor) => editor.chain().focus().toggleCodeBlock().run(),
  isActive: (editor) => editor.isActive('codeBlock'),
}
export const horizontalRule: TextAction = {
  label: 'Divider',
  icon: Minus,
  words: 'rule line separator hr',
  makes: 'horizontalRule',
  run: (editor) => editor.chain().focus().command(ownLine).setHorizontalRule().run(),
}
export const table: TextAction = {
  label: 'Table',
  icon: Table,
  words: 'grid columns rows',
  makes: 'table',
  run: (editor) => editor.chain().focus().command(ownLine).insertTable({ rows: 3, cols: 3 }).run(),
  isActive: (editor) => editor.isActive('table'),
}
export const picture: TextAction = {
  label: 'Picture',
  icon: ImagePlus,
  words: 'image img photo upload',
  makes: 'image',
  run: (editor) => editor.emit('openPanel', 'picture'),
}

const align = (side: string, label: string, icon: LucideIcon): TextAction => ({
  label,
  icon,
  run: (editor) => editor.chain().focus().setTextAlign(side).run(),
  isActive: (editor) => editor.isActive({ textAlign: side }),
})
export const alignments = [
  align('left', 'Align left', AlignLeft),
  align('center', 'Align center', AlignCenter),
  align('right', 'Align right', AlignRight),
  align('justify', 'Justify', AlignJustify),
]

export const blockStyles = [paragraph, heading1, heading2, heading3]

/** The slash menu's own items, the most used first. */
export const standardSlashItems = [
  ...blockStyles,
  bulletList,
  orderedList,
  taskList,
  table,
  picture,
  quote,
  horizontalRule,
  codeBlock,
]

/** Whether a text can hold what an action makes, and its writer wants it. */
export const isOffered = (action: TextAction, editor: Editor): boolean => {
  const { makes } = action
  const { nodes, marks } = editor.schema
  return (!makes || makes in nodes || makes in marks) && isChosen(action, editor)
}
