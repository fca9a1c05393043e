/*
 * Shows a small text field, 14 pixels right of the given point and below it. It reports each
 * change at once, and `onSubmit` carries no text, so the parent has to keep the last one it was
 * given.
 */
import { useState } from 'react'
import type { Point } from '#lib/shapes/box.ts'

interface CursorChatProps {
  at: Point
  onChange: (text: string) => void
  onSubmit: () => void
  onCancel: () => void
}

/** A few words beside the own pointer. */
export function CursorChat({ at, onChange, onSubmit, onCancel }: CursorChatProps) {
  const [text, setText] = useState('')
  return (
    <div className="absolute z-30" style={{ left: at.x + 14, top: at.y + 14 }}>
      <label className="flex items-center gap-1 rounded-xl rounded-tl-none bg-primary-fill py-1.5 pr-3 pl-2.5 text-white shadow-popover">
        <span aria-hidden>/</span>
        <input
          // biome-ignore lint/a11y/noAutofocus: somebody wants to say something
          autoFocus
          aria-label="Message"
          maxLength={120}
          placeholder="Say something…"
          value={text}
          className="w-48 bg-transparent outline-none placeholder:text-white/70"
          onChange={({ target }) => {
            setText(target.value)
            onChange(target.value)
          }}
          onKeyDown={(event) => {
            // Keys typed here don't reach the handlers of the components around the field.
            event.stopPropagation()
            // With nothing but spaces, Enter does nothing and the field stays open.
            if (event.key === 'Enter' && text.trim()) onSubmit()
            if (event.key === 'Escape') onCancel()
          }}
        />
      </label>
    </div>
  )
}
