import { type FormEvent, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { MailedCodeInput } from '#core/outside/OutsideForm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { useGrantOffer } from './useGrantOffer.ts'

type DecisionFormProps = Pick<
  ReturnType<typeof useGrantOffer>,
  'error' | 'needsCode' | 'submitting' | 'submitGrantDecision'
>

const field =
  'w-full rounded-xl border border-input/60 bg-field px-4 text-lg outline-offset-0 focus-visible:border-ring'

/** Accepting takes the address that the offer went to; declining may say why. */
export function DecisionForm({
  error,
  needsCode,
  submitting,
  submitGrantDecision,
}: DecisionFormProps) {
  const [email, setEmail] = useState('')
  const [declines, setDeclines] = useState(false)
  const [reason, setReason] = useState('')
  const [code, setCode] = useState('')
  const canDecide = email.includes('@') && (!needsCode || code.length === 6)

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (canDecide)
      void submitGrantDecision(declines ? 'decline' : 'accept', { email, reason, code })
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
          onChange={(event) => setEmail(event.target.value)}
          className={`${field} h-12 font-normal`}
        />
      </label>
      {needsCode && (
        <div className="flex flex-col gap-1.5 text-base">
          <p>We have mailed you a code, so that nobody decides in your place.</p>
          <MailedCodeInput value={code} onChange={setCode} />
        </div>
      )}
      {declines && (
        <label className="flex flex-col gap-1.5 font-medium text-base">
          Reason, if you like
          <textarea
            rows={3}
            maxLength={2000}
            value={reason}
            onChange={(event) => setReason(event.target.value)}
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
        onClick={() => setDeclines(!declines)}
      >
        {declines ? 'Back' : 'I want to decline'}
      </OutsideButton>
    </form>
  )
}
