/*
 * A reply box that folds to one row and keeps its unsent text in a stored value of its thread.
 * Text comes in by typing or through initialBody, and leaves through onSend or onExpand. It is
 * cleared after a successful send or a handover, so a failed send leaves the answer in the box.
 */
import { useEffect, useRef, useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { ownKey } from '#core/session/userOnDevice.ts'
import { Button } from '#core/ui/Button.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { isMacPlatform } from '#core/ui/platform.ts'
import { toast } from '#core/ui/toast.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

interface QuickReplyBoxProps {
  threadId: string
  recipient: string
  /** Put into the answer whenever it changes. */
  initialBody?: { text: string }
  /**
   * Has to reject when sending fails, because a promise that resolves empties the box.
   */
  onSend: (text: string) => Promise<void>
  /** Goes on in the whole compose window. */
  onExpand: (text: string) => void
}

/** What stands in the box once something more is put into it. */
export const withInserted = (now: string, text: string): string =>
  now ? `${now}\n\n${text}\n` : `${text}\n\n`

/** A short answer below the last mail. */
export function QuickReplyBox({
  threadId,
  recipient,
  initialBody,
  onSend,
  onExpand,
}: QuickReplyBoxProps) {
  const { t } = useMailLocale()
  // It is there again when somebody comes back to the thread.
  const [text = '', setText] = useStoredValue(ownKey(`postara_answer_${threadId}`), (stored) =>
    typeof stored === 'string' ? stored : undefined,
  )
  const [isFocused, setFocused] = useState(false)
  const [isBusy, setBusy] = useState(false)
  const box = useRef<HTMLTextAreaElement>(null)
  const latest = useRef(text)
  // The effect below reads the text from here; with the text as a dependency, each key press would
  // put initialBody in again.
  latest.current = text
  // Runs for each new initialBody object, even with the same text, so the parent must not build
  // one at every render. "Hi" put into a box with "Yes" gives "Yes", an empty line and "Hi".
  useEffect(() => {
    if (!initialBody?.text.trim()) return
    setText(withInserted(latest.current, initialBody.text))
    const timer = setTimeout(() => box.current?.focus(), 100)
    // A newer insertion or an unmount cancels the focus that is still to come.
    return () => clearTimeout(timer)
  }, [initialBody, setText])
  const isOpen = isFocused || text !== ''
  const send = async () => {
    // The button is disabled or busy in these cases, but the keyboard comes here directly.
    if (!text.trim() || isBusy) return
    setBusy(true)
    try {
      await onSend(text.trim())
      setText(undefined)
    } catch (error) {
      toast.error(t('send.failed'), { description: (error as Error).message })
    } finally {
      setBusy(false)
    }
  }
  return (
    <div className="grid gap-2 rounded-lg border bg-card p-3">
      <p className="truncate text-muted-foreground text-xs">
        {t('quickReply.replyTo')} <bdi>{recipient}</bdi>
      </p>
      <Textarea
        ref={box}
        dir="auto"
        rows={isOpen ? 3 : 1}
        className={isOpen ? undefined : 'min-h-9'}
        aria-label={t('quickReply.placeholder')}
        placeholder={t('quickReply.placeholder')}
        value={text}
        onChange={({ target }) => setText(target.value || undefined)}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onKeyDown={(event) => {
          // Enter alone makes a new line. Cmd and Ctrl both send on every platform, though the
          // hint names one.
          if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
          event.preventDefault()
          void send()
        }}
      />
      {isOpen && (
        <p className="flex items-center gap-2">
          <Button size="sm" busy={isBusy} disabled={!text.trim()} onClick={send}>
            {t('compose.send')}
          </Button>
          <span className="text-muted-foreground text-xs">{isMacPlatform() ? '⌘↵' : 'Ctrl+↵'}</span>
          <Button
            size="sm"
            variant="ghost"
            className="ms-auto"
            // The box would fold before it is pressed.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => {
              // The text moves on untrimmed and is then cleared here, so that it doesn't stand in
              // two places.
              onExpand(text)
              setText(undefined)
            }}
          >
            {t('quickReply.expand')}
          </Button>
        </p>
      )}
    </div>
  )
}
