import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { useSigningLocale } from './signingLocale.ts'

interface ConfirmStepProps {
  documentTitle: string
  fieldsFilledCount: number
  onConfirm: () => void
  onDecline: () => void
  busy?: boolean
}

/** The last look before the signature counts. */
export function ConfirmStep({
  documentTitle,
  fieldsFilledCount,
  onConfirm,
  onDecline,
  busy,
}: ConfirmStepProps) {
  const { t, formatNumber } = useSigningLocale()
  const tile = 'rounded-xl border bg-card px-4 py-3'
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h2 className="font-semibold text-xl">{t.confirmPhase.confirmSignature}</h2>
        <p className="mt-1 text-lg text-muted-foreground">{t.confirmPhase.legallySign}</p>
      </div>
      <dl className="grid grid-cols-2 gap-3">
        <div className={`col-span-2 ${tile}`}>
          <dt className="text-muted-foreground text-sm">{t.confirmPhase.document}</dt>
          <dd className="wrap-anywhere font-medium text-lg">{documentTitle}</dd>
        </div>
        <div className={tile}>
          <dt className="text-muted-foreground text-sm">{t.confirmPhase.fieldsFilled}</dt>
          <dd className="font-semibold text-xl tabular-nums">{formatNumber(fieldsFilledCount)}</dd>
        </div>
        <div className={tile}>
          <dt className="text-muted-foreground text-sm">{t.confirmPhase.signature}</dt>
          <dd className="font-semibold text-success text-xl">✓</dd>
        </div>
      </dl>
      <div className="grid grid-cols-2 gap-3">
        <OutsideButton variant="secondary" disabled={busy} onClick={onDecline}>
          {t.common.decline}
        </OutsideButton>
        <OutsideButton busy={busy} onClick={onConfirm}>
          {t.confirmPhase.confirmAndSign}
        </OutsideButton>
      </div>
    </div>
  )
}
