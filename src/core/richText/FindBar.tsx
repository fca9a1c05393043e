import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { find, findNext, foundIn } from './find.ts'

interface FindBarProps {
  editor: Editor
  onClose: () => void
  placeholder?: string
  /** Below the search: what to put in place of what was found. */
  children?: ReactNode
}

/** Looks for words in the text: Enter leads to the next place, Shift+Enter back, Escape ends it. */
export function FindBar({ editor, onClose, placeholder = 'Find in text', children }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null)
  const { wanted, count, current } = useEditorState({
    editor,
    selector: () => {
      const found = foundIn(editor.state)
      return { wanted: found.wanted, count: found.matches.length, current: found.current }
    },
  })
  useEffect(() => {
    const { from, to } = editor.state.selection
    const selected = editor.state.doc.textBetween(from, to, '\n')
    if (selected && !selected.includes('\n')) find(editor, selected)
    field.current?.focus()
    field.current?.select()
    return () => {
      if (!editor.isDestroyed) find(editor, '')
    }
  }, [editor])

  const close = () => {
    onClose()
    editor.commands.focus()
  }
  return (
    <search
      className="absolute end-2 top-2 z-10 flex flex-col gap-1 rounded-lg border bg-popover p-1 shadow-popover"
      onKeyDown={(event) => {
        if (event.key === 'Escape') close()
        else if (event.key === 'Enter' && event.target === field.current) {
          findNext(editor, event.shiftKey ? -1 : 1)
        } else return
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      <div className="flex items-center gap-1">
        <Input
          ref={field}
          aria-label={placeholder}
          placeholder={placeholder}
          value={wanted}
          onValueChange={(text) => find(editor, text)}
          className="h-7 w-48"
        />
        <span
          role="status"
          className="min-w-16 text-center text-muted-foreground text-xs tabular-nums"
        >
          {wanted && (count > 0 ? `${current + 1} of ${count}` : 'No matches')}
        </span>
        <IconButton
          icon={ChevronUp}
          label="Previous"
          size="icon-sm"
          disabled={count === 0}
          onClick={() => findNext(editor, -1)}
        />
        <IconButton
          icon={ChevronDown}
          label="Next"
          size="icon-sm"
          disabled={count === 0}
          onClick={() => findNext(editor)}
        />
        <IconButton icon={X} label="Close" size="icon-sm" onClick={close} />
      </div>
      {children}
    </search>
  )
}
