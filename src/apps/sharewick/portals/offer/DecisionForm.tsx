import { type FormEvent, useState } from 'react'
import { awaitedCode } from '#core/outside/awaitedCode.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { MailedCodeInput } from '#core/outside/OutsideForm.tsx'
import { useTyped } from '#core/outside/useTyped.ts'
import { Notice } from '#core/ui/Notice.tsx'
import type { useGrantOffer } from './useGrantOffer.ts'

type DecisionFormProps = Pick<
  ReturnType<typeof useGrantOffer>,
  'error' | 'needsCode' | 'submitting' | 'submitGrantDecision'
> & { link: string }

const field =
  'w-full rounded-xl border border-input/60 bg-field px-4 text-lg outline-offset-0 focus-visible:border-ring'

/** Accepting takes the address that the offer went to; declining may say why. */
export function DecisionForm({
  link,
  error,
  needsCode,
  submitting,
  submitGrantDecision,
}: DecisionFormProps) {
  const [typed, setTyped] = useTyped(link, 'decision', {
    email: awaitedCode(link)?.email ?? '',
    declines: false,
    reason: '',
  })
  const { email, declines, reason } = typed
  const [code, setCode] = useState('')
  const canDecide = email.includes('@') && (!needsCode || code.length === 6)

  const decide = (code: string) =>
    void submitGrantDecision(declines ? 'decline' : 'accept', { email, reason, code })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (canDecide) decide(code)
  }

  return (
    <form onSubmit={submit} className="flex flex-col gap-3 rounded-2xl border bg-card p-4">
      <label className="flex flex-col gap-1.5 font-medium text-base">
        Your email address
        <input
          type="email"
          inputMode="email"
          autoComplete="email"
          placeholder="The one this offer was sent to"
          value={email}
          onChange={(event) => setTyped({ ...typed, email: event.target.value })}
          className={`${field} h-12 font-normal`}
        />
      </label>
      {needsCode && (
        <div className="flex flex-col gap-1.5 text-base">
          <p>We have mailed you a code, so that nobody decides in your place.</p>
          <MailedCodeInput value={code} onChange={setCode} />
          <OutsideButton
            variant="plain"
            disabled={submitting !== undefined || !email.includes('@')}
            onClick={() => decide('')}
          >
            Send a new code
          </OutsideButton>
        </div>
      )}
      {declines && (
        <label className="flex flex-col gap-1.5 font-medium text-base">
          Reason, if you like
          <textarea
            rows={3}
            maxLength={2000}
            value={reason}
            onChange={(event) => setTyped({ ...typed, reason: event.target.value })}
            className={`${field} py-3 font-normal`}
          />
        </label>
      )}
      {error && (
        <Notice tone="destructive" className="text-base">
          {error}
        </Notice>
      )}
      <OutsideButton type="submit" disabled={!canDecide} busy={submitting !== undefined}>
        {declines ? 'Decline the offer' : 'Accept the offer'}
      </OutsideButton>
      <OutsideButton
        variant="plain"
        disabled={submitting !== undefined}
        onClick={() => setTyped({ ...typed, declines: !declines })}
      >
        {declines ? 'Back' : 'I want to decline'}
      </OutsideButton>
    </form>
  )
}
