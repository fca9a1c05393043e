/*
 * A controlled textarea that offers colleagues while a mention is being typed. `mentionAt` finds
 * the mention at the caret, `fitting` picks the names for it, and `choose` writes the chosen one
 * back through `onChange`. The list is derived on each render from the value, the caret and the
 * place last dismissed, so there is no open flag to keep in step. The focus stays in the textarea
 * throughout; the keys are handled there, and the marked option is announced through
 * `aria-activedescendant`.
 */
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { popupClass } from '#core/ui/popupClass.ts'
import { fitting, mentionAt } from './mentions.ts'
import { useColleagues } from './useColleagues.ts'

interface MentionAreaProps {
  value: string
  onChange: (text: string) => void
  /** ⌘Enter or Ctrl+Enter; Enter alone begins a new line. */
  onSubmit: () => void
  /**
   * Reached by Escape only when no names are on offer; the first Escape closes the list.
   */
  onCancel?: () => void
  placeholder: string
  /** By which screen readers know it; its placeholder without one. */
  label?: string
  /** Where the names come up: above at the window's lower edge. */
  side?: 'top' | 'bottom'
  autoFocus?: boolean
  className?: string
}

/** A text in which "@" and the first letters of a name bring up a colleague. */
export function MentionArea({
  value,
  onChange,
  onSubmit,
  onCancel,
  placeholder,
  label = placeholder,
  side = 'bottom',
  autoFocus,
  className,
}: MentionAreaProps) {
  // Guests read no such text, so nothing would tell them.
  const colleagues = useColleagues().filter(({ role }) => role !== 'guest')
  const area = useRef<HTMLTextAreaElement>(null)
  // A copy of the field's caret, needed because the mention is worked out during rendering. Typing
  // and selecting both update it.
  const [caret, setCaret] = useState(0)
  const [at, setAt] = useState(0)
  // Where the dismissed mention starts. Typing on in that one keeps the list shut, while a mention
  // that starts elsewhere brings it up again.
  const [closed, setClosed] = useState<number>()
  const listId = useId()
  const typed = mentionAt(value, caret)
  const offered =
    typed && typed.start !== closed ? fitting(colleagues, typed.words).slice(0, 6) : []
  // The list may have shrunk since `at` was set, so the mark is held to its last entry. With
  // nothing on offer this is -1, and the uses below check for that first.
  const current = Math.min(at, offered.length - 1)

  const choose = (name: string) => {
    if (!typed) return
    const before = `${value.slice(0, typed.start)}@${name} `
    onChange(before + value.slice(caret).replace(/^ /, ''))
    setCaret(before.length)
    // Waits for the parent to render the new value; set at once, the selection would apply to the
    // old text.
    requestAnimationFrame(() => {
      area.current?.focus()
      area.current?.setSelectionRange(before.length, before.length)
    })
  }
  const follow = (event: KeyboardEvent) => {
    const { key } = event
    // Comes before the list's own keys, so that Ctrl+Enter sends even while names are on offer.
    if (key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      onSubmit()
    } else if (offered.length > 0 && (key === 'ArrowDown' || key === 'ArrowUp')) {
      event.preventDefault()
      // Wraps round at both ends. With three names, up from 0 gives (0 + 2) % 3 = 2, and down from
      // 2 gives 3 % 3 = 0.
      setAt((current + (key === 'ArrowDown' ? 1 : offered.length - 1)) % offered.length)
    } else if (offered.length > 0 && (key === 'Enter' || key === 'Tab')) {
      // Otherwise Enter would also break the line and Tab would leave the field.
      event.preventDefault()
      choose(offered[current]!.name)
    } else if (key === 'Escape' && (offered.length > 0 || onCancel)) {
      // Keeps a surrounding dialog's React handlers from taking the same Escape as their own.
      event.stopPropagation()
      if (offered.length > 0) setClosed(typed?.start)
      else onCancel?.()
    }
  }
  return (
    <div className="relative">
      <textarea
        ref={area}
        rows={2}
        dir="auto"
        value={value}
        aria-label={label}
        placeholder={placeholder}
        // biome-ignore lint/a11y/noAutofocus: a reply box opens to be typed into.
        autoFocus={autoFocus}
        aria-controls={offered.length > 0 ? listId : undefined}
        aria-activedescendant={offered.length > 0 ? `${listId}-${current}` : undefined}
        onChange={({ target }) => {
          onChange(target.value)
          setCaret(target.selectionStart)
          // Other letters bring other names, so the mark returns to the first.
          setAt(0)
        }}
        onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
        onBlur={() => setClosed(typed?.start)}
        onFocus={() => setClosed(undefined)}
        onKeyDown={follow}
        data-dirty={value.trim() ? '' : undefined}
        className={cn(
          controlClass,
          'field-sizing-content block max-h-40 min-h-14 w-full resize-none px-2.5 py-1.5',
          className,
        )}
      />
      {offered.length > 0 && (
        <div
          role="listbox"
          id={listId}
          aria-label="Colleagues"
          className={cn(
            popupClass,
            'absolute inset-x-0 z-50 p-1',
            side === 'top' ? 'bottom-full mb-1' : 'top-full mt-1',
          )}
        >
          {offered.map(({ userId, name, avatarUrl }, i) => (
            <div
              key={userId}
              id={`${listId}-${i}`}
              role="option"
              tabIndex={-1}
              aria-selected={i === current}
              // Before the field loses the focus.
              onMouseDown={(event) => {
                // Pressing the mouse would blur the field, and `onBlur` dismisses the mention,
                // which would take the list away before a click could land.
                event.preventDefault()
                choose(name)
              }}
              className="flex h-8 items-center gap-2 rounded-sm px-2 aria-selected:bg-accent"
            >
              <Avatar name={name} src={avatarUrl} className="size-5" />
              <span className="truncate">{name}</span>
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
