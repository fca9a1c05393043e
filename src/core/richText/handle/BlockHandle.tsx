import type { Editor } from '@tiptap/core'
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

/** Moves the blocks of a text by hand, and the menu of what else can be done with one. */
export function BlockHandle({ editor }: { editor: Editor }) {
  const [open, setOpen] = useState<{ anchor: Element; isText: boolean }>()
  const text = useRef<HTMLElement>(editor.view.dom)
  useEffect(() => {
    const show = (position: number, anchor?: Element) => {
      const block = editor.view.nodeDOM(position)
      const beside = anchor ?? (block instanceof Element ? block : undefined)
      if (!beside || !editor.isEditable) return
      selectBlock(editor, position)
      setOpen({ anchor: beside, isText: !editor.state.doc.nodeAt(position)?.isAtom })
    }
    const showAt = ({ position }: { position: number }) => show(position)
    editor.on('openBlockMenu', showAt)
    const remove = blockDragHandle(editor.view, show)
    return () => {
      editor.off('openBlockMenu', showAt)
      remove()
    }
  }, [editor])
  return (
    <MenuAt
      open={open !== undefined}
      anchor={open?.anchor ?? editor.view.dom}
      onClose={() => setOpen(undefined)}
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
