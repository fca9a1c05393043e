import { ArrowRight, ShieldCheck } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { SignatureCapture } from './SignatureCapture.tsx'
import { useSigningLocale } from './signingLocale.ts'

interface SignStepProps {
  signerName: string
  /** From before, when the signer comes back to this step. */
  signature?: string
  /** What is signed here: "Your signature", or the initials. */
  title?: string
  onSignatureComplete: (picture: string) => void
  onContinue: () => void
  busy?: boolean
  /** Stands above the button: the consent, and what went wrong. */
  children?: ReactNode
}

/** Takes the signature, and shows it until the signer goes on or signs again. */
export function SignStep({
  signerName,
  signature = '',
  title,
  onSignatureComplete,
  onContinue,
  busy,
  children,
}: SignStepProps) {
  const { t, dir } = useSigningLocale()
  const [picture, setPicture] = useState(signature)
  /** Signing and its result replace each other, and the button that was pressed goes with them. */
  const place = useRef<HTMLDivElement>(null)
  const lastPicture = useRef(picture)
  useEffect(() => {
    if (lastPicture.current === picture) return
    lastPicture.current = picture
    place.current?.querySelector<HTMLElement>('button:not([tabindex="-1"])')?.focus()
  }, [picture])
  return (
    <div className="flex flex-col gap-4">
      <h2 className="font-semibold text-xl">{title ?? t.signPhase.placeSignature}</h2>
      <div ref={place}>
        {picture ? (
          <button
            type="button"
            onClick={() => setPicture('')}
            className="flex w-full flex-col items-center gap-2 rounded-xl border border-input bg-white px-4 pt-5 pb-3 text-neutral-500"
          >
            <img src={picture} alt="Your signature" className="h-24 max-w-full object-contain" />
            <span className="text-sm">{t.signPhase.clickToResign}</span>
          </button>
        ) : (
          <SignatureCapture
            signerName={signerName}
            onSave={(next) => {
              setPicture(next)
              onSignatureComplete(next)
            }}
          />
        )}
      </div>
      <p className="flex items-start gap-2 text-base text-muted-foreground">
        <ShieldCheck aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
        {t.signPhase.legalBinding}
      </p>
      {children}
      <OutsideButton disabled={!picture} busy={busy} onClick={onContinue}>
        {t.signPhase.reviewAndConfirm}
        <ArrowRight aria-hidden className={dir === 'rtl' ? 'size-5 rotate-180' : 'size-5'} />
      </OutsideButton>
    </div>
  )
}
