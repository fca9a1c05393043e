import { Pencil } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'

interface InlineEditProps {
  value: string
  onChange: (text: string) => void
  /** What it is, for screen readers. */
  label: string
  placeholder?: string
  /** Enter breaks the line, and the box grows with its text. */
  multiline?: boolean
  disabled?: boolean
  selectAllOnFocus?: boolean
  /** An edit that leaves nothing is dropped. */
  preventEmpty?: boolean
  /** It is what somebody writes first here. */
  startsOpen?: boolean
  className?: string
}

/** The text stands where it would without the room at its sides, which therefore doesn't count as width. */
const box = '-mx-1 max-w-[calc(100%+0.5rem)] rounded-sm px-1'

/** A text that is written where it stands. Enter or leaving keeps what was typed, Escape drops it. */
export function InlineEdit({
  value,
  onChange,
  label,
  placeholder = 'Click to edit...',
  multiline,
  disabled,
  selectAllOnFocus,
  preventEmpty,
  startsOpen,
  className,
}: InlineEditProps) {
  const [draft, setDraft] = useState(startsOpen && !disabled ? value : undefined)
  /** A colleague may write another text meanwhile. */
  const before = useRef(value)
  // The field is left once more while it goes away.
  const isDone = useRef(false)
  /** Whoever ends with a key goes on from here by keys. */
  const keepsFocus = useRef(false)
  const shown = value || placeholder
  const look = cn(
    'wrap-anywhere whitespace-pre-wrap text-start',
    !value && 'text-muted-foreground italic',
    className,
  )
  if (disabled) return <span className={look}>{shown}</span>
  if (draft === undefined) {
    return (
      <button
        ref={(button) => {
          if (button && keepsFocus.current) button.focus()
          keepsFocus.current = false
        }}
        type="button"
        aria-label={`${label}: ${shown}`}
        onClick={(event) => {
          event.stopPropagation()
          isDone.current = false
          before.current = value
          setDraft(value)
        }}
        className={cn(
          look,
          box,
          'group/edit relative cursor-text outline-1 outline-transparent hover:outline-border focus-visible:-outline-offset-1 focus-visible:outline-2 focus-visible:outline-ring',
        )}
      >
        {shown}
        <Pencil
          aria-hidden
          className="absolute -end-4 top-1.5 size-3 text-muted-foreground opacity-0 group-hover/edit:opacity-100"
        />
      </button>
    )
  }

  const end = () => {
    isDone.current = true
    setDraft(undefined)
  }
  const commit = () => {
    if (isDone.current) return
    const text = draft.trim()
    end()
    if (text !== before.current && (text || !preventEmpty)) onChange(text)
  }
  const follow = (event: KeyboardEvent) => {
    // The builder's own shortcuts wait.
    event.stopPropagation()
    if (event.key === 'Escape') {
      event.preventDefault()
      keepsFocus.current = true
      end()
    } else if (event.key === 'Tab' || (event.key === 'Enter' && !multiline)) {
      if (event.key === 'Enter') event.preventDefault()
      keepsFocus.current = event.key === 'Enter'
      commit()
    }
  }
  return (
    <textarea
      // biome-ignore lint/a11y/noAutofocus: the press that opened it meant to write.
      autoFocus
      rows={1}
      aria-label={label}
      placeholder={placeholder}
      value={draft}
      onChange={(event) => setDraft(event.target.value)}
      onFocus={({ currentTarget }) => {
        if (selectAllOnFocus) currentTarget.select()
        else currentTarget.setSelectionRange(draft.length, draft.length)
      }}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={follow}
      onBlur={commit}
      className={cn(
        box,
        'field-sizing-content inline-block min-w-16 resize-none bg-transparent align-top text-inherit leading-[inherit] tracking-[inherit] outline-1 outline-ring',
        className,
      )}
    />
  )
}
