import { KeyRound } from 'lucide-react'
import { useState } from 'react'
import { useParams } from 'react-router'
import { awaitedCode, codeMinutes, keepAwaitedCode } from '#core/outside/awaitedCode.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { MailedCodeInput, OutsideForm, OutsideInput } from '#core/outside/OutsideForm.tsx'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'

interface IdentityStepProps {
  page: CeremonyPage
  onRequestCode: () => Promise<unknown>
  onProve: (codes: { code?: string; access_code?: string }) => Promise<unknown>
}

/** Asks for what proves who opened the link. Until then nothing of the agreement is shown. */
export function IdentityStep({ page, onRequestCode, onProve }: IdentityStepProps) {
  const { missing = [], email_hint, sender } = page
  const needsCode = missing.includes('email_code')
  const needsAccessCode = missing.includes('access_code')
  const { token = '' } = useParams()
  const [isMailed, setMailed] = useState(() => Boolean(awaitedCode(token)))
  const [code, setCode] = useState('')
  const [accessCode, setAccessCode] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()

  const run = async (work: () => Promise<unknown>) => {
    setBusy(true)
    setError(undefined)
    await work().catch((reason: Error) => setError(reason.message))
    setBusy(false)
  }
  const requestCode = () =>
    run(async () => {
      await onRequestCode()
      keepAwaitedCode(token, {
        email: '',
        maskedEmail: email_hint ?? '',
        minutes: codeMinutes,
      })
      setMailed(true)
    })
  const submit = () => {
    if (needsCode && !isMailed) return void requestCode()
    void run(() =>
      onProve({ ...(needsCode && { code }), ...(needsAccessCode && { access_code: accessCode }) }),
    )
  }
  const asksNow = !needsCode || isMailed

  return (
    <OutsideForm
      icon={KeyRound}
      title={`An agreement from ${sender.company}`}
      intro={
        needsCode
          ? isMailed
            ? `We sent a 6-digit code to ${email_hint}. It expires in 10 minutes.`
            : `To open it, verify that you are ${email_hint}. We’ll send a one-time code there.`
          : 'Type the access code that you have agreed with the sender.'
      }
      error={error}
      busy={busy}
      onSubmit={submit}
    >
      <div className="mt-6 flex w-full flex-col gap-3">
        {needsCode && isMailed && <MailedCodeInput value={code} onChange={setCode} />}
        {needsAccessCode && asksNow && (
          <OutsideInput
            aria-label="Access code from the sender"
            placeholder="Access code from the sender"
            autoComplete="off"
            value={accessCode}
            onChange={(event) => setAccessCode(event.target.value)}
            className="text-center"
          />
        )}
        <OutsideButton
          type="submit"
          busy={busy}
          disabled={
            asksNow && ((needsCode && code.length !== 6) || (needsAccessCode && !accessCode.trim()))
          }
        >
          {asksNow ? 'Continue' : 'Send access code'}
        </OutsideButton>
        {needsCode && isMailed && (
          <OutsideButton variant="plain" disabled={busy} onClick={requestCode}>
            Send a new code
          </OutsideButton>
        )}
      </div>
    </OutsideForm>
  )
}
