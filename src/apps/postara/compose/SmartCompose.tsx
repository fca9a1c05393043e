/*
 * Shows a model's continuation of the text at the caret and inserts it on Tab or a click. An edit
 * drops the old completion and starts a timer; when that runs out, the text before the caret is
 * sent with the subject and the digests of the thread. The answer is shown only if neither text
 * nor caret has moved since. Inserting it is itself an edit, so the round begins again.
 */
import type { Editor } from '@tiptap/core'
import { Sparkles } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toBackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { MailAccount } from '../records/mail.ts'
import { digestsBefore } from '../records/mailAi.ts'
import { useMailPreferences } from '../settings/preferences.ts'
import { t as text, useMailLocale } from '../texts/useMailLocale.tsx'
import { trimCompletion, wantsCompletion } from './completion.ts'
import type { ComposeDraft } from './composeDraft.ts'

/** So long somebody rests before a model is asked. */
const pause = 900

interface SmartComposeProps {
  account: MailAccount
  editor: Editor
  draft: ComposeDraft
}

/** How the sentence may go on, where the mailbox's owner lets a model read and its writer wants to be helped. */
export function SmartCompose({ account, editor, draft }: SmartComposeProps) {
  const { t } = useMailLocale()
  const { smartComposeEnabled } = useMailPreferences().preferences
  const [completion, setCompletion] = useState('')
  // Lets a request read the draft of the latest render without making the draft a dependency,
  // which would cancel the timer whenever it changes.
  const latest = useRef(draft)
  latest.current = draft
  const asks = smartComposeEnabled && Boolean(account.ai_since)

  useEffect(() => {
    if (!asks) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let call = new AbortController()
    // Ends whichever stage is under way: the waiting timer, the running call or the completion on
    // show.
    const dismiss = () => {
      clearTimeout(timer)
      call.abort()
      setCompletion('')
    }
    const ask = async (body: string) => {
      call = new AbortController()
      // Held locally, since call may belong to a later request by the time the answer comes. The
      // check after the await also covers a dismissal while the digests were loading.
      const { signal } = call
      const { subject } = latest.current
      const threadMessages = await digestsBefore(latest.current)
      const answer = await callFunction(
        'postara-ai',
        {
          action: 'smart_compose',
          account_id: account.id,
          currentDraft: body,
          subject,
          threadMessages,
        },
        signal,
      )
      const { completion: found = '' } = answer as { completion?: string }
      if (!signal.aborted) setCompletion(trimCompletion(found, body))
    }
    // Lasts as long as this effect: once a limit is hit, nothing more is asked until the account,
    // the editor or the setting changes.
    let isPaused = false
    /** Nobody asked for it, so a failure needs no word, unless no help comes any more. */
    const giveUp = (error: unknown) => {
      const { kind } = toBackendError(error)
      if (kind !== 'throttled' && kind !== 'cap_exceeded') return
      isPaused = true
      toast.error(text(`smartCompose.${kind}`))
    }
    const follow = () => {
      dismiss()
      if (isPaused) return
      const { doc, selection } = editor.state
      // The caret's document position counts node borders too, so the length of the text before it
      // serves as the index: after “Hello” in a first paragraph the position is 6, the length 5.
      const before = doc.textBetween(0, selection.to, '\n')
      const after = doc.textBetween(selection.to, doc.content.size, '\n')
      if (!selection.empty || !wantsCompletion(before + after, before.length)) return
      timer = setTimeout(() => void ask(before).catch(giveUp), pause)
    }
    // Tiptap emits selectionUpdate before update, so typing first dismisses and then starts the
    // timer, not the other way round.
    editor.on('selectionUpdate', dismiss)
    editor.on('update', follow)
    return () => {
      dismiss()
      editor.off('selectionUpdate', dismiss)
      editor.off('update', follow)
    }
  }, [asks, account.id, editor])

  const take = () => {
    // “See you” and “tomorrow” get a space between them; “See you ” or a completion that begins
    // with a comma gets none, nor does an empty text. It goes in as a text node because Tiptap
    // would parse a plain string as HTML.
    const { from } = editor.state.selection
    const isApart =
      /^[\s,.;:!?]/.test(completion) || /(^|\s)$/.test(editor.state.doc.textBetween(0, from, '\n'))
    editor
      .chain()
      .focus()
      .insertContent({ type: 'text', text: isApart ? completion : ` ${completion}` })
      .run()
    setCompletion('')
  }
  // The key listener is bound once per completion and calls the take of the latest render through
  // this.
  const takeIt = useRef(take)
  takeIt.current = take
  useEffect(() => {
    if (!completion) return
    // Before the editor hears of them.
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' && event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      if (event.key === 'Tab') takeIt.current()
      else setCompletion('')
    }
    window.addEventListener('keydown', press, { capture: true })
    return () => window.removeEventListener('keydown', press, { capture: true })
  }, [completion])

  // Stands after the hooks, which must run in the same order on every render.
  if (!completion) return null
  return (
    <p
      role="status"
      aria-label={t('compose.suggestion')}
      className="flex shrink-0 items-center gap-2 border-t px-3 py-1 text-muted-foreground"
    >
      <Sparkles aria-hidden className="size-4 shrink-0" />
      <span className="min-w-0 flex-1">{completion}</span>
      <Button variant="ghost" size="sm" aria-label={t('compose.takeSuggestion')} onClick={take}>
        Tab
      </Button>
    </p>
  )
}
