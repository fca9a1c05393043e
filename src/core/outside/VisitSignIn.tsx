import { ArrowLeft, KeyRound, Mail } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { plural } from '#lib/text.ts'
import { OutsideButton } from './OutsideButton.tsx'
import { MailedCodeInput, OutsideForm, OutsideInput } from './OutsideForm.tsx'
import type { VisitSession } from './useVisitSession.ts'

interface VisitSignInProps {
  session: VisitSession
  /** At the top of the page: whose it is. */
  masthead: ReactNode
  /** Which address to type, and why. */
  intro: string
  /** Below the button. */
  note: string
}

/** Asks for the address that a link is for, then for the code that was mailed to it. */
export function VisitSignIn({ session, masthead, intro, note }: VisitSignInProps) {
  const { step, busy, error, maskedEmail, minutes, requestCode, verifyCode, restart } = session
  const [email, setEmail] = useState('')
  const [code, setCode] = useState('')
  const asksCode = step === 'enter-code'

  return (
    <OutsideForm
      masthead={masthead}
      icon={asksCode ? KeyRound : Mail}
      title={asksCode ? 'Enter your access code' : "Verify it's you"}
      intro={
        asksCode
          ? `We sent a 6-digit code to ${maskedEmail || 'your inbox'}. It expires in ${plural(minutes, 'minute')}.`
          : intro
      }
      error={error}
      busy={busy}
      onSubmit={() => void (asksCode ? verifyCode(code) : requestCode(email))}
    >
      <div className="mt-6 w-full">
        {asksCode ? (
          <MailedCodeInput value={code} onChange={setCode} />
        ) : (
          <OutsideInput
            autoFocus
            aria-label="Email address"
            type="email"
            inputMode="email"
            autoComplete="email"
            placeholder="you@example.com"
            value={email}
            onChange={(event) => setEmail(event.target.value)}
          />
        )}
      </div>
      <OutsideButton
        type="submit"
        busy={busy}
        disabled={asksCode ? code.length !== 6 : !email.includes('@')}
        className="mt-3 w-full"
      >
        {asksCode ? 'Continue' : 'Send access code'}
      </OutsideButton>
      {asksCode && (
        <OutsideButton
          variant="plain"
          disabled={busy}
          className="mt-2 w-full"
          onClick={() => {
            setCode('')
            restart()
          }}
        >
          <ArrowLeft aria-hidden className="size-5" />
          Use a different email
        </OutsideButton>
      )}
      <p className="mt-6 text-pretty text-center text-muted-foreground text-sm">{note}</p>
    </OutsideForm>
  )
}
