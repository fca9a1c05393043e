import type { Editor } from '@tiptap/core'
import { ReactRenderer } from '@tiptap/react'
import { useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { EmojiGrid } from './EmojiGrid.tsx'

interface EmojiPickerPopupProps {
  open: boolean
  /** On the screen. */
  position: { top: number; left: number }
  onSelect: (emoji: string) => void
  onClose: () => void
}

/** Emojis beside the caret. */
export function EmojiPickerPopup({ open, position, onSelect, onClose }: EmojiPickerPopupProps) {
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!open) return
    const press = ({ target }: MouseEvent) => {
      if (!panel.current?.contains(target as Node)) onClose()
    }
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      onClose()
    }
    document.addEventListener('mousedown', press)
    document.addEventListener('keydown', key, true)
    const first = setTimeout(() => panel.current?.querySelector('button')?.focus())
    return () => {
      clearTimeout(first)
      document.removeEventListener('mousedown', press)
      document.removeEventListener('keydown', key, true)
    }
  }, [open, onClose])
  if (!open) return null
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label="Emojis"
      style={position}
      className={cn(popupClass, 'fixed z-50 w-[min(26rem,92vw)] p-2')}
    >
      <EmojiGrid onSelect={onSelect} />
    </div>
  )
}

const height = 360
const width = 416

/** Opens them at the caret; the chosen one is written there. */
export function openEmojiPicker(editor: Editor): void {
  const caret = editor.view.coordsAtPos(editor.state.selection.from)
  const close = () => {
    popup.element.remove()
    popup.destroy()
    if (!editor.isDestroyed) editor.commands.focus()
  }
  const popup = new ReactRenderer(EmojiPickerPopup, {
    editor,
    props: {
      open: true,
      position: {
        top: Math.max(8, Math.min(caret.bottom + 4, innerHeight - height)),
        left: Math.max(8, Math.min(caret.left, innerWidth - width - 8)),
      },
      onSelect: (emoji: string) => {
        editor.commands.insertContent(emoji)
        close()
      },
      onClose: close,
    },
  })
  document.body.append(popup.element)
}
