/*
 * Finds a slash word before the caret, lists the matching snippets there and replaces the word
 * with the chosen one. Each edit or caret move runs look, which either records the query with its
 * place or closes the list. While the list is open, a listener on the window claims the keys that
 * steer it, and all others go on to the editor, whose changes lead back to look. A choice fills in
 * the variables, inserts the body as paragraphs and passes a subject to the parent.
 */
import type { Editor } from '@tiptap/core'
import { FileText, MessageSquareQuote } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { escapeHtml } from '#lib/text.ts'
import type { MailAccount } from '../records/mail.ts'
import { type MailSnippet, rankSnippets, snippetVariables } from '../records/snippets.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import type { ComposeDraft } from './composeDraft.ts'

interface SnippetPickerProps {
  editor: Editor
  snippets: readonly MailSnippet[]
  draft: ComposeDraft
  sender: MailAccount | undefined
  /** A template brings a subject, too. */
  onSubject: (subject: string) => void
}

/**
 * What look found: the word after the slash, the document position just before the slash, and the
 * list's place in pixels within the scrolling parent.
 */
interface Asked {
  query: string
  from: number
  top: number
  left: number
}

/** Offers the mailbox's snippets under the caret, once a slash begins a word. */
export function SnippetPicker({ editor, snippets, draft, sender, onSubject }: SnippetPickerProps) {
  const { t } = useMailLocale()
  const [asked, setAsked] = useState<Asked>()
  const [active, setActive] = useState(0)
  const frame = useRef<HTMLDivElement>(null)
  const found = asked ? rankSnippets(snippets, asked.query) : []

  useEffect(() => {
    const look = () => {
      const { from, empty, $from } = editor.state.selection
      // An inline leaf such as a line break reads as a space, so a slash right after it begins a
      // word.
      const before = $from.parent.textBetween(0, $from.parentOffset, undefined, ' ')
      // “and/or” doesn't match, as the slash must follow a space or the start of the block. A lone
      // slash gives an empty query, which still opens the list; hence the comparison with
      // undefined below.
      const query =
        empty && snippets.length > 0 ? /(?:^|\s)\/([\w-]{0,40})$/.exec(before)?.[1] : undefined
      if (query === undefined) return setAsked(undefined)
      const caret = editor.view.coordsAtPos(from)
      // The list stands within what scrolls with the text.
      const around = frame.current?.parentElement
      // The frame has no box of its own, so its parent is measured. Caret and edge are both in
      // window coordinates: a caret bottom of 300, an edge at 100 and 50 scrolled give a top of
      // 254.
      const edge = around?.getBoundingClientRect() ?? { top: 0, left: 0 }
      setAsked({
        query,
        from: from - query.length - 1,
        top: caret.bottom - edge.top + (around?.scrollTop ?? 0) + 4,
        left: caret.left - edge.left,
      })
      // Another query may find fewer snippets, so the highlight goes back to the first row.
      setActive(0)
    }
    // Moving the caret without typing fires only this one, and must open or close the list as
    // well.
    editor.on('selectionUpdate', look)
    editor.on('update', look)
    return () => {
      editor.off('selectionUpdate', look)
      editor.off('update', look)
    }
  }, [editor, snippets])

  const choose = (snippet: MailSnippet) => {
    if (!asked) return
    const [first] = draft.to
    // Only the first recipient fills the variables; without one, address and name are empty
    // strings.
    const values = snippetVariables({
      recipientEmail: first?.email ?? '',
      recipientName: first?.name ?? '',
      subject: draft.subject,
      senderName: sender?.display_name ?? '',
      senderEmail: sender?.address ?? '',
    })
    // A name that says nothing here stays, for its writer to see.
    const fill = (text: string) =>
      text.replace(
        /\{\{\s*(\w+)\s*\}\}/g,
        (whole, name: keyof typeof values) => values[name] ?? whole,
      )
    // Filled before it is escaped, so that signs of markup in a recipient's name or a subject stay
    // text. Each line becomes a paragraph, a blank one an empty paragraph.
    const html = fill(snippet.body)
      .split('\n')
      .map((line) => `<p>${escapeHtml(line)}</p>`)
      .join('')
    const to = editor.state.selection.from
    // Deletes from the slash up to the caret: with “Hi /hel” at the start of the text the caret is
    // at 8 and the slash at 8 - 3 - 1 = 4, so positions 4 to 8 go.
    editor.chain().focus().deleteRange({ from: asked.from, to }).insertContent(html).run()
    if (snippet.subject) onSubject(fill(snippet.subject))
    // Comes after the insertion, whose events run look again and could otherwise leave the list
    // open.
    setAsked(undefined)
  }
  // The key listener stays bound while the list is open, and finds the current rows, highlight and
  // choose here.
  const latest = useRef({ found, active, choose })
  latest.current = { found, active, choose }
  const isOpen = asked !== undefined
  useEffect(() => {
    if (!isOpen) return
    // Before the editor hears of them.
    const press = (event: KeyboardEvent) => {
      const now = latest.current
      // Without a match only Escape is claimed, so Enter and the arrows keep their meaning in the
      // editor. The arrows stop at the first and last row instead of wrapping round.
      const steps: Partial<Record<string, () => void>> = {
        Escape: () => setAsked(undefined),
        ...(now.found.length > 0 && {
          ArrowDown: () => setActive(Math.min(now.active + 1, now.found.length - 1)),
          ArrowUp: () => setActive(Math.max(now.active - 1, 0)),
          Enter: () => now.choose(now.found[now.active]!),
          Tab: () => now.choose(now.found[now.active]!),
        }),
      }
      const step = steps[event.key]
      if (!step) return
      event.preventDefault()
      event.stopPropagation()
      step()
    }
    window.addEventListener('keydown', press, { capture: true })
    return () => window.removeEventListener('keydown', press, { capture: true })
  }, [isOpen])

  // The frame is rendered even while nothing is asked, since look needs its parent before the list
  // first appears.
  return (
    <div ref={frame} className="contents">
      {asked && (
        <div
          role="listbox"
          aria-label={t('snippetPicker.label')}
          // The editor keeps the keyboard.
          onMouseDown={(event) => event.preventDefault()}
          style={{ top: asked.top, left: asked.left }}
          className="absolute z-10 max-h-64 w-72 overflow-y-auto rounded-md border bg-popover p-1 shadow-md"
        >
          <p className="flex justify-between px-2 py-1 text-muted-foreground text-xs">
            {t('snippetPicker.heading')} {asked.query && <code>/{asked.query}</code>}
          </p>
          {found.length === 0 && (
            <p className="px-2 py-1 text-muted-foreground">{t('snippetPicker.none')}</p>
          )}
          {found.map((snippet, at) => {
            const Sign = snippet.category === 'template' ? FileText : MessageSquareQuote
            return (
              <div
                key={snippet.id}
                role="option"
                tabIndex={-1}
                aria-selected={at === active}
                onPointerMove={() => setActive(at)}
                onClick={() => choose(snippet)}
                onKeyDown={() => {}}
                className={cn(
                  'flex cursor-default gap-2 rounded px-2 py-1',
                  at === active && 'bg-accent',
                )}
              >
                <Sign aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
                <span className="min-w-0">
                  <span className="block truncate">{snippet.name}</span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {snippet.subject && `${snippet.subject} · `}
                    {snippet.body.replace(/\s+/g, ' ').slice(0, 60)}
                  </span>
                </span>
              </div>
            )
          })}
        </div>
      )}
    </div>
  )
}
