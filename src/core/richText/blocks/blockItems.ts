import type { Command, Editor, JSONContent } from '@tiptap/core'
import {
  AudioLines,
  Bookmark,
  Columns2,
  Lightbulb,
  ListCollapse,
  type LucideIcon,
  Paperclip,
  Sigma,
  Smile,
  SquareMousePointer,
  Video,
  Workflow,
} from 'lucide-react'
import type { TextAction } from '../kit.ts'
import { ownLine } from '../ownLine.ts'
import { openEmojiPicker } from './EmojiPickerPopup.tsx'

/** Puts a block on a line of its own at the caret. There is always one below it to write on. */
export function insertBlock(editor: Editor, node: JSONContent): void {
  const insert: Command = ({ tr, commands }) => {
    const { $to } = tr.selection
    const isLast = $to.depth > 0 && $to.indexAfter($to.depth - 1) === $to.node(-1).childCount
    return commands.insertContent(isLast ? [node, { type: 'paragraph' }] : node)
  }
  editor.chain().command(ownLine).command(insert).run()
}

/** Leads on into the first field of a block that was just put in, once it is drawn. */
function enterField(editor: Editor, type: string, frames = 30): void {
  const { doc, selection } = editor.state
  let place: number | undefined
  const [from, to] = [Math.max(0, selection.from - 2), selection.to + 1]
  doc.nodesBetween(from, Math.min(to, doc.content.size), (node, position) => {
    if (node.type.name === type) place = position
  })
  if (place === undefined) return
  const at = place
  const look = (left: number) => {
    if (editor.isDestroyed || !editor.isFocused) return
    const drawn = editor.view.nodeDOM(at)
    const field =
      drawn instanceof Element &&
      drawn.querySelector<HTMLElement>('input:not([type=file]), textarea')
    if (field) field.focus()
    else if (left > 0) requestAnimationFrame(() => look(left - 1))
  }
  look(frames)
}

const block = (type: string, label: string, icon: LucideIcon, words: string): TextAction => ({
  label,
  icon,
  words,
  makes: type,
  run: (editor) => {
    insertBlock(editor, { type })
    enterField(editor, type)
  },
})

const callout: TextAction = {
  label: 'Callout',
  icon: Lightbulb,
  words: 'note tip box highlight',
  makes: 'callout',
  run: (editor) => editor.chain().focus().setNode('callout').run(),
  isActive: (editor) => editor.isActive('callout'),
}

const toggle: TextAction = {
  label: 'Toggle',
  icon: ListCollapse,
  words: 'collapse fold details',
  makes: 'toggle',
  run: (editor) => {
    const line = { type: 'paragraph' }
    const content = [
      { type: 'toggleSummary', content: [line] },
      { type: 'toggleContent', content: [line] },
    ]
    const before = editor.state.selection.from
    insertBlock(editor, { type: 'toggle', attrs: { expanded: true }, content })
    let place: number | undefined
    editor.state.doc.nodesBetween(
      Math.max(0, before - 1),
      editor.state.doc.content.size,
      (node, position) => {
        if (place === undefined && node.type.name === 'toggleSummary') place = position + 2
        return place === undefined
      },
    )
    if (place !== undefined) editor.commands.setTextSelection(place)
  },
}

const emoji: TextAction = {
  label: 'Emoji',
  icon: Smile,
  words: 'smiley sign',
  block: 'emoji',
  run: openEmojiPicker,
}

/** What the slash menu offers for these blocks. */
export const blockItems: TextAction[] = [
  callout,
  toggle,
  block('columns', 'Columns', Columns2, 'side by side layout'),
  block('video', 'Video', Video, 'film youtube vimeo loom embed upload'),
  block('audio', 'Audio', AudioLines, 'sound recording music upload'),
  block('file', 'File', Paperclip, 'attachment pdf word excel csv document upload'),
  block('bookmark', 'Bookmark', Bookmark, 'web link card'),
  block('equation', 'Equation', Sigma, 'formula math latex'),
  block('diagram', 'Diagram', Workflow, 'flowchart mermaid sequence gantt chart'),
  emoji,
  block('button', 'Button', SquareMousePointer, 'action press template'),
]
