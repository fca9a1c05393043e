import { SendHorizontal, X } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { readText } from '#lib/read.ts'
import { MentionArea } from './MentionArea.tsx'

interface CommentComposerProps {
  /** What was typed stays until this is done, and also when it fails. */
  onSubmit: (text: string) => unknown
  onCancel?: () => void
  placeholder?: string
  autoFocus?: boolean
  /** What is written anew. */
  defaultText?: string
  /** "@" and the first letters of a name bring up a colleague. */
  hasMentions?: boolean
  /** Under which the device keeps what isn't sent yet, where its place can be closed without a question. */
  draftKey?: string
}

/** A text of any length in little room. ⌘Enter or Ctrl+Enter sends it; Enter begins a new line. */
export function CommentComposer({
  onSubmit,
  onCancel,
  placeholder = 'Add a comment…',
  autoFocus,
  defaultText = '',
  hasMentions,
  draftKey,
}: CommentComposerProps) {
  const [text, setOwnText] = useState(
    () => (draftKey && readText(readStored(draftKey), '')) || defaultText,
  )
  const setText = (next: string) => {
    setOwnText(next)
    if (draftKey) writeStored(draftKey, next || undefined)
  }
  const latest = useRef(text)
  latest.current = text
  const [busy, run] = useBusy()
  const submit = () =>
    run(async () => {
      const trimmed = text.trim()
      if (!trimmed) return
      await onSubmit(trimmed)
      // What was written while it was on its way is the next comment.
      const now = latest.current
      setText(now.startsWith(text) ? now.slice(text.length).trimStart() : now)
    })
  const follow = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      submit()
    } else if (event.key === 'Escape' && onCancel) {
      event.stopPropagation()
      onCancel()
    }
  }
  return (
    <div className="flex items-end gap-1">
      {hasMentions ? (
        <div className="min-w-0 flex-1">
          <MentionArea
            value={text}
            onChange={setText}
            onSubmit={submit}
            onCancel={onCancel}
            placeholder={placeholder}
            autoFocus={autoFocus}
          />
        </div>
      ) : (
        <textarea
          rows={1}
          value={text}
          aria-label={placeholder}
          placeholder={placeholder}
          // biome-ignore lint/a11y/noAutofocus: a reply box opens to be typed into.
          autoFocus={autoFocus}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={follow}
          data-dirty={text.trim() && text !== defaultText ? '' : undefined}
          className={cn(
            controlClass,
            'field-sizing-content max-h-30 min-h-8 flex-1 resize-none px-2.5 py-1.5',
          )}
        />
      )}
      <IconButton
        icon={SendHorizontal}
        label="Send"
        busy={busy}
        disabled={!text.trim()}
        onClick={submit}
      />
      {onCancel && <IconButton icon={X} label="Cancel" onClick={onCancel} />}
    </div>
  )
}
