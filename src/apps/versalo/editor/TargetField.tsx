/*
 * Edits the translation of the active segment, with completions, snippets and undo. A change goes
 * through set, which notes the text in editor.typed at once and gives it to the draft; the draft
 * later calls editor.type to store it. Accepted completions and expanded snippets go through
 * writeOver instead, which edits the field itself, so they arrive through the same onChange as
 * typing does. Which keys belong to the list, to the browser or to the undo of the whole app is
 * decided in follow.
 */
import { BookOpenText, Database } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { doAgain, takeBack } from '#core/live/offerUndo.ts'
import { cn } from '#core/ui/cn.ts'
import { putText } from '#core/ui/putText.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import { isRightToLeft } from '#lib/localisation/languages.ts'
import type { TmMatch } from '../memory/matches.ts'
import type { Segment } from '../records/segments.ts'
import type { TermMatch } from '../terms/findTerms.ts'
import { type Completion, completionsOf } from './autocomplete.ts'
import { LengthBar } from './LengthBar.tsx'
import type { Editor } from './useEditor.ts'

interface TargetFieldProps {
  segment: Segment
  language: string
  editor: Editor
  /** What may go on with the typed words. */
  matches: readonly TmMatch[]
  terms: readonly TermMatch[]
  /**
   * Gives undefined where the text holds nothing to expand, and otherwise the whole new text.
   */
  expand: (text: string) => string | undefined
  /** How long it may be, as a share of the source. */
  maxRatio: number
  disabled: boolean
}

/** Changes a field as if it was typed: what stands behind the cursor stays there, and Ctrl+Z takes it back. */
function writeOver(field: HTMLTextAreaElement, next: string) {
  // Only the stretch that differs is replaced. With 'a ;x b', the cursor at 4 and 'a z b' as the
  // next text, the shared start is 2 long and the shared end ' b', so the characters from 2 to 4
  // give way to 'z'.
  const { value, selectionStart } = field
  let from = 0
  while (from < value.length && value[from] === next[from]) from += 1
  let [to, end] = [value.length, next.length]
  // The shared end is followed back no further than the cursor, so the replaced stretch never ends
  // before it. end > from keeps the shared start and end from overlapping in the new text.
  while (to > Math.max(from, selectionStart) && end > from && value[to - 1] === next[end - 1]) {
    to -= 1
    end -= 1
  }
  putText(field, next.slice(from, end), { from, to })
}

/** Where somebody writes the translation. It is kept after a pause and on leaving, and never lost. */
export function TargetField({
  segment,
  language,
  editor,
  matches,
  terms,
  expand,
  maxRatio,
  disabled,
}: TargetFieldProps) {
  const { id, target_text } = segment
  // Both typed and field are refs that belong to the editor, so code outside this component can
  // see what is being written and reach the field.
  const { typed, type, field } = editor
  // typed is cleared before the text is handed over, and only if it still names this segment; what
  // another field has noted there stays.
  const draft = useDraft(target_text, (text, seen) => {
    // A command may have stored it already.
    if (typed.current?.id === id) typed.current = undefined
    type(id, text, seen)
  })
  /** Whether the field has something of its own to take back. */
  const isTyped = useRef(false)
  /** While a snippet is put in: its text may hold its own name. */
  const isExpanding = useRef(false)
  // Kept as state because the completions are worked out while rendering. It moves with changes to
  // the text, not when the cursor is merely moved.
  const [cursor, setCursor] = useState(0)
  // Set by a change and taken back by accepting, Escape or leaving the field, so a field that has
  // just opened shows no list.
  const [offered, setOffered] = useState(false)
  const [chosen, setChosen] = useState(0)
  // Puts the cursor behind the last character when the field appears. A disabled field is left
  // alone, and preventScroll keeps the browser from moving the list to it.
  useEffect(() => {
    const own = field.current
    if (!own || own.disabled) return
    own.focus({ preventScroll: true })
    own.setSelectionRange(own.value.length, own.value.length)
  }, [field])
  // Worked out anew in each render instead of being stored, so the list can't lag behind the text.
  // Forbidden terms are taken out first and so are never offered.
  const completions = offered
    ? completionsOf({
        value: draft.value,
        cursor,
        matches: matches.map(({ entry, matchPercent }) => ({
          target_text: entry.target_text,
          score: matchPercent,
        })),
        terms: terms
          .filter(({ term }) => !term.is_forbidden)
          .map(({ term }) => ({ source: term.source_term, target: term.target_term })),
      })
    : []

  // The ref is written straight away, while the draft's value shows up with the next render. The
  // snippet timer below compares against the ref for that reason. The draft wants something shaped
  // like a change event, hence the object around the text.
  const set = (text: string) => {
    isTyped.current = true
    typed.current = { id, text }
    draft.onChange({ target: { value: text } })
  }
  const accept = ({ text }: Completion) => {
    // Writing to the field runs onChange, which offers the list again; closing it therefore has to
    // come second.
    if (field.current) writeOver(field.current, text)
    setOffered(false)
  }
  const follow = (event: KeyboardEvent) => {
    // These keys choose among Japanese signs first.
    if (event.nativeEvent.isComposing) return
    // False without Ctrl or Cmd. Alt is ruled out because AltGr can report itself as Ctrl+Alt, and
    // lower case is needed since Shift turns z into Z.
    const letter = (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase()
    // As long as nothing was typed here, the browser has nothing to undo in this field, so the
    // keys go to the undo of the app. Ctrl+Y and Ctrl+Shift+Z do again, Ctrl+Z takes back. After
    // the first change the browser handles them.
    if ((letter === 'z' || letter === 'y') && !isTyped.current) {
      event.preventDefault()
      void (letter === 'y' || event.shiftKey ? doAgain() : takeBack())
      return
    }
    // Without a list, or with a modifier held, arrows, Tab and Escape keep their usual meaning.
    if (completions.length === 0 || event.ctrlKey || event.altKey || event.metaKey) return
    // The choice stops at both ends and doesn't wrap: with three completions it stays within 0 and
    // 2. Tab falls back to the first one if the list has become shorter than the choice.
    if (event.key === 'ArrowDown') setChosen(Math.min(chosen + 1, completions.length - 1))
    else if (event.key === 'ArrowUp') setChosen(Math.max(chosen - 1, 0))
    else if (event.key === 'Tab' && !event.shiftKey) accept(completions[chosen] ?? completions[0]!)
    else if (event.key === 'Escape') setOffered(false)
    else return
    // Reached only by keys the list has used. Tab would otherwise leave the field and the arrows
    // move the cursor; stopping the event keeps handlers further up from acting on the same key.
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <div className="relative">
      <textarea
        ref={field}
        aria-label={`Translation of segment ${segment.segment_number}`}
        rows={1}
        lang={language}
        dir={isRightToLeft(language) ? 'rtl' : 'ltr'}
        spellCheck
        disabled={disabled}
        value={draft.value}
        onChange={({ target }) => {
          set(target.value)
          setCursor(target.selectionStart)
          setOffered(true)
          // The list may be a different one after each change, so the choice starts at the top
          // again.
          setChosen(0)
          // writeOver runs this handler a second time; the flag makes that run record the text
          // without expanding it again.
          const expanded = isExpanding.current ? undefined : expand(target.value)
          if (expanded === undefined) return
          // Once the page has taken up what was typed: else it would write the field anew, which can't be undone.
          setTimeout(() => {
            // If the text has changed since, or was stored and cleared from typed, the expansion
            // no longer fits and is dropped.
            if (target.value !== typed.current?.text) return
            isExpanding.current = true
            writeOver(target, expanded)
            isExpanding.current = false
          })
        }}
        onKeyDown={follow}
        onBlur={() => {
          draft.onBlur()
          setOffered(false)
        }}
        className="field-sizing-content block w-full resize-none rounded-md border border-ring bg-background px-2 py-1 outline-none disabled:border-transparent disabled:bg-transparent"
      />
      <LengthBar
        current={draft.value.length}
        sourceLength={segment.source_text.length}
        maxRatio={maxRatio}
      />
      {completions.length > 0 && (
        <div className="absolute top-full left-0 z-20 mt-1 w-full min-w-60 rounded-md border bg-popover p-1 shadow-popover">
          <div role="listbox" aria-label="Completions">
            {completions.map((completion, i) => (
              <div
                key={completion.text}
                role="option"
                tabIndex={-1}
                aria-selected={i === chosen}
                ref={
                  i === chosen ? (item) => item?.scrollIntoView({ block: 'nearest' }) : undefined
                }
                onPointerEnter={() => setChosen(i)}
                // The field keeps the focus.
                onMouseDown={(event) => {
                  // Without this the press would take the focus, and onBlur would store the draft
                  // and close the list.
                  event.preventDefault()
                  accept(completion)
                }}
                className={cn(
                  'flex cursor-default items-center gap-2 rounded-sm px-2 py-1',
                  i === chosen && 'bg-accent',
                )}
              >
                {completion.source === 'glossary' ? (
                  <BookOpenText aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
                ) : (
                  <Database aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
                )}
                <span className="min-w-0 flex-1 truncate">
                  {completion.text.startsWith(draft.value) ? (
                    <>
                      <span className="text-muted-foreground">{draft.value}</span>
                      <span className="font-medium">
                        {completion.text.slice(draft.value.length)}
                      </span>
                    </>
                  ) : (
                    completion.text
                  )}
                </span>
                <span className="shrink-0 text-muted-foreground text-xs">{completion.label}</span>
              </div>
            ))}
          </div>
          <p className="flex justify-between px-2 pt-1 text-muted-foreground text-xs">
            <span>Tab to accept</span>
            <span>Esc to dismiss</span>
          </p>
        </div>
      )}
    </div>
  )
}
