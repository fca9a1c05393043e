import { ArrowRight, PenLine } from 'lucide-react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import type { CeremonyField } from '#lib/signing/ceremony.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { plural } from '#lib/text.ts'
import { useSigningLocale } from './signingLocale.ts'

interface ReviewStepProps {
  message?: string | null
  signerName?: string
  fields?: readonly CeremonyField[]
  /** The sender's own words for it. */
  continueLabel?: string | null
  onContinue: () => void
  onDecline: () => void
}

/** What the signer is asked for, beside the document. */
export function ReviewStep({
  message,
  signerName,
  fields = [],
  continueLabel,
  onContinue,
  onDecline,
}: ReviewStepProps) {
  const { t, dir } = useSigningLocale()
  const spots = fields.filter(({ field_type }) => isSignedByHand(field_type)).length
  return (
    <>
      {(message || signerName) && (
        <div className="text-lg">
          <h2 className="font-semibold text-xl">
            {t.review.welcomeLabel} {signerName}
          </h2>
          {message && <p className="mt-2 whitespace-pre-line text-pretty">{message}</p>}
          <p className="mt-2 text-muted-foreground">{t.review.pleaseReview}</p>
        </div>
      )}
      {spots > 0 && (
        <p className="rounded-xl bg-warning-tint px-4 py-3 text-base">
          {plural(spots, 'signature spot')} highlighted on the document below. Look for the pulsing
          amber{' '}
          <span className="inline-flex items-center gap-0.5 rounded-xs bg-amber-700 px-1 text-white text-xs">
            <PenLine aria-hidden className="size-3" /> Sign here
          </span>{' '}
          tags.
        </p>
      )}
      <p className="text-muted-foreground text-sm">{t.review.recording}</p>
      <div className="sticky bottom-0 z-10 -mx-4 mt-auto flex gap-2 border-t bg-card/95 px-4 pt-3 pb-[max(0.75rem,env(safe-area-inset-bottom))] backdrop-blur max-lg:fixed max-lg:inset-x-0 max-lg:mx-0 lg:static lg:mx-0 lg:flex-col lg:border-0 lg:bg-transparent lg:p-0">
        <OutsideButton
          className="flex-1 lg:order-first lg:w-full lg:flex-none"
          onClick={onContinue}
        >
          {continueLabel || t.review.iHaveReviewed}
          <ArrowRight aria-hidden className={dir === 'rtl' ? 'size-5 rotate-180' : 'size-5'} />
        </OutsideButton>
        <OutsideButton variant="plain" onClick={onDecline}>
          {t.common.decline}
        </OutsideButton>
      </div>
    </>
  )
}
