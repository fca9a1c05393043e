/*
 * Shows one ticket's conversation to the customer and sends their next answer. The messages come
 * from the parent through page, and a successful send hands the server's new page back through
 * onChange, so this component keeps no copy of the conversation. Only the draft and the state of
 * sending live here.
 */
import { useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideArea } from '#core/outside/OutsideField.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { cn } from '#core/ui/cn.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { askSupport, reasonOf, type SupportPage, type TicketPage } from './askSupport.ts'

interface OwnTicketProps {
  token: string
  page: TicketPage
  onChange: (page: SupportPage) => void
}

/** What a customer and the desk wrote to each other, and room for the next word. */
export function OwnTicket({ token, page, onChange }: OwnTicketProps) {
  // The draft is kept under the token and the name "answer", apart from the question and comment
  // drafts of the other forms.
  const [text, setText, forget] = useTyped(token, 'answer', '')
  const [isBusy, setBusy] = useState(false)
  const [isSent, setSent] = useState(false)
  const [failure, setFailure] = useState<string>()
  const send = async () => {
    // Blank text is refused here as well as by the disabled button, and a submit during a running
    // request is dropped so that the answer isn't sent twice.
    if (!text.trim() || isBusy) return
    setBusy(true)
    setFailure(undefined)
    try {
      // The response already holds the updated page, so no second request is needed to show the
      // new message.
      onChange((await askSupport(token, { answer: text })).page)
      // The field is emptied only after the send succeeded. Text that could not be sent stays for
      // another try, and the empty field disables the button again.
      setText('')
      forget()
      setSent(true)
    } catch (error) {
      setFailure(reasonOf(error))
    }
    setBusy(false)
  }
  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-xl flex-col gap-5 px-5 py-8">
      <header className="flex flex-col gap-1">
        <p className="text-muted-foreground">
          {page.company} Support · #{page.number}
        </p>
        <h1 dir="auto" className="wrap-anywhere font-semibold text-2xl tracking-tight">
          {page.subject}
        </h1>
      </header>
      <ul className="flex flex-col gap-4">
        {page.messages.map(({ id, body, name, is_own, at }) => (
          <li key={id} className={is_own ? 'pl-8' : 'pr-8'}>
            <p className="mb-1 text-muted-foreground text-sm">
              {is_own ? 'You' : name} · {timeAgo(at, new Date())}
            </p>
            <p
              dir="auto"
              className={cn(
                'wrap-anywhere whitespace-pre-wrap rounded-xl px-4 py-3 text-lg',
                is_own ? 'bg-muted' : 'bg-primary-tint',
              )}
            >
              {body}
            </p>
          </li>
        ))}
      </ul>
      {isSent && (
        <Notice tone="success">We have your answer. You will hear from us by mail.</Notice>
      )}
      {failure && <Notice tone="destructive">{failure}</Notice>}
      <form
        className="mt-auto flex flex-col gap-3 sm:mt-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // The promise can go unawaited because send turns a failed request into a notice.
          void send()
        }}
      >
        <OutsideArea
          label="Your answer"
          value={text}
          maxLength={20_000}
          onChange={({ target }) => setText(target.value)}
        />
        <OutsideButton type="submit" busy={isBusy} disabled={!text.trim()}>
          Send
        </OutsideButton>
      </form>
    </main>
  )
}
