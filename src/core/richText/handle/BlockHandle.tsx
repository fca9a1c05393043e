import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { Replace } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { MenuAt, MenuSeparator, Submenu } from '#core/ui/Menu.tsx'
import * as actions from '../actions.ts'
import { ActionItems } from '../Toolbar.tsx'
import {
  deleteBlock,
  duplicateBlock,
  moveBlockDown,
  moveBlockUp,
  selectBlock,
} from './blockActions.ts'
import { blockDragHandle } from './blockDragHandle.ts'
import './handle.css'

const kinds = [
  ...actions.blockStyles,
  actions.bulletList,
  actions.orderedList,
  actions.taskList,
  actions.quote,
  actions.codeBlock,
]

interface OpenMenu {
  /** The handle goes with the pointer, so the menu keeps to the block's first line. */
  anchor: { getBoundingClientRect: () => DOMRect }
  isText: boolean
}

/** Moves the blocks of a text by hand, and the menu of what else can be done with one. */
export function BlockHandle({ editor }: { editor: Editor }) {
  const [open, setOpen] = useState<OpenMenu>()
  const text = useRef<HTMLElement>(editor.view.dom)
  useEffect(() => {
    const show = (position: number) => {
      const block = editor.view.nodeDOM(position)
      if (!(block instanceof Element) || !editor.isEditable) return
      selectBlock(editor, position)
      const getBoundingClientRect = () => {
        const { left, top, height } = block.getBoundingClientRect()
        return new DOMRect(left - 24, top, 24, Math.min(height, 24))
      }
      const isText = !editor.state.doc.nodeAt(position)?.isAtom
      setOpen({ anchor: { getBoundingClientRect }, isText })
    }
    const showAt = ({ position }: { position: number }) => show(position)
    editor.on('openBlockMenu', showAt)
    const remove = blockDragHandle(editor.view, show)
    return () => {
      editor.off('openBlockMenu', showAt)
      remove()
    }
  }, [editor])

  const close = () => {
    setOpen(undefined)
    // Back to a caret: the next key would replace what the menu was for.
    const { selection } = editor.state
    if (selection instanceof TextSelection) editor.commands.setTextSelection(selection.to)
    // At once, or the browser brings back what was selected when the focus left.
    editor.view.focus()
  }
  return (
    <MenuAt
      open={open !== undefined}
      anchor={open?.anchor ?? editor.view.dom}
      align="start"
      onClose={close}
      returnFocus={text}
    >
      {open?.isText && (
        <Submenu icon={Replace} label="Turn into">
          <ActionItems editor={editor} actions={kinds} />
        </Submenu>
      )}
      <ActionItems editor={editor} actions={[moveBlockUp, moveBlockDown, duplicateBlock]} />
      <MenuSeparator />
      <ActionItems editor={editor} actions={[deleteBlock]} />
    </MenuAt>
  )
}
