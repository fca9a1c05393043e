import { ArrowLeft, FileText, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Notice } from '#core/ui/Notice.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { localToday } from '#lib/day.ts'
import { type CeremonyField, type CeremonyPage, isFixed } from '#lib/signing/ceremony.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { initials } from '#lib/text.ts'
import { CeremonyDocument } from './CeremonyDocument.tsx'
import { CeremonyHeader } from './CeremonyHeader.tsx'
import { CeremonyStepper } from './CeremonyStepper.tsx'
import { ConfirmStep } from './ConfirmStep.tsx'
import { DeclineDialog } from './DeclineDialog.tsx'
import { FillStep } from './FillStep.tsx'
import { firstValue } from './firstValue.ts'
import { ReviewStep } from './ReviewStep.tsx'
import { recordVisit, type Visit } from './recordVisit.ts'
import { SignStep } from './SignStep.tsx'
import { useSigningLocale } from './signingLocale.ts'
import { forgetTyped, keepTyped, readTyped } from './typedValues.ts'
import { type FieldValue, useSigningCeremony } from './useSigningCeremony.ts'

/** Does one thing on the server, which checks it, and gives the page as it is afterwards. */
export type ActInCeremony = (action: string, values?: object) => Promise<CeremonyPage>

interface CeremonyProps {
  /** Open for this signer: its fields and file are there. */
  page: CeremonyPage
  act: ActInCeremony
  /** The page after the signer has signed or declined. */
  onEnd: (page: CeremonyPage) => void
  /** At the right of the title. */
  corner?: ReactNode
}

/** Takes a signer from the first look at the document to the signature. */
export function Ceremony({ page, act, onEnd, corner }: CeremonyProps) {
  const { t, dir } = useSigningLocale()
  const { agreement, signer, sender, fields = [] } = page
  const { state, filledFields, fillField, ...ceremony } = useSigningCeremony()
  const [signature, setSignature] = useState('')
  const [hasConsented, setConsented] = useState(signer?.has_consented ?? false)
  const [isDeclining, setDeclining] = useState(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const [showsDocument, setShowsDocument] = useState(false)
  const opened = useRef(Date.now())
  const document = useRef<HTMLDivElement>(null)
  const room = useRef<HTMLDivElement>(null)
  const steps = useRef<HTMLElement>(null)
  const visit = useRef<Visit>(undefined)
  const isWide = useMediaQuery('(min-width: 1024px)')

  // biome-ignore lint/correctness/useExhaustiveDependencies: a ceremony starts once, with what the signer came for
  useEffect(() => {
    ceremony.start({ fields }, false)
    const typed = readTyped(page)
    for (const field of fields) {
      fillField(field.id, (!isFixed(field) && typed[field.id]) || firstValue(field, signer))
    }
  }, [])

  useEffect(() => {
    if (!room.current) return
    const recording = recordVisit(room.current, (events) => act('visit', { events }))
    visit.current = recording
    return recording.stop
  }, [act])

  const toFill = fields.filter((field) => !isSignedByHand(field.field_type) && !isFixed(field))
  const fill = (id: string, value: FieldValue) => {
    fillField(id, value)
    keepTyped(page, { ...filledFields, [id]: value })
  }
  // The date fills itself in.
  const hasToFill = toFill.some(({ field_type }) => field_type !== 'date_signed')
  const signAll = (type: string, picture: string) => {
    for (const field of fields) if (field.field_type === type) fillField(field.id, picture)
  }
  const [hasInitialled, setInitialled] = useState(
    fields.every(({ field_type }) => field_type !== 'initials'),
  )
  /** What stands in front; a new one takes the focus, so that it is read out and Tab goes on from there. */
  const step = state === 'signing' && !hasInitialled ? 'initialling' : state
  const lastStep = useRef(step)
  useEffect(() => {
    const isFirst = lastStep.current === 'idle'
    if (lastStep.current === step) return
    lastStep.current = step
    const heading = !isFirst && steps.current?.querySelector('h2')
    if (!heading) return
    heading.tabIndex = -1
    heading.focus()
  }, [step])
  const lookAt = (field: CeremonyField) => {
    const place = isWide && document.current?.querySelector(`[data-field="${field.id}"]`)
    if (place) place.scrollIntoView({ block: 'center', behavior: 'smooth' })
  }

  const run = async (work: () => Promise<unknown>) => {
    if (busy) return
    setBusy(true)
    setError(undefined)
    await work().catch(async (reason: Error) => {
      // The reply may have got lost on its way, or the agreement was signed, declined or taken back elsewhere.
      const now = await act('open').catch(() => undefined)
      if (!now || now.step === 'open') return setError(reason.message)
      if (!now.missing) forgetTyped(page)
      onEnd(now)
    })
    setBusy(false)
  }
  const beginFilling = () => {
    scrollTo({ top: 0 })
    if (hasToFill) ceremony.beginFilling()
    else ceremony.beginSigning()
  }
  const back = {
    signing: hasToFill ? ceremony.beginFilling : ceremony.authenticate,
    confirming: ceremony.beginSigning,
  }[state as string]
  const consent = () =>
    run(async () => {
      if (!hasConsented) return setError('Tick the box above to sign electronically.')
      await act('consent', { words: t.review.consent })
      ceremony.beginConfirming()
    })
  const confirm = () =>
    run(async () => {
      await visit.current?.flush()
      const values = Object.entries(filledFields).map(([id, value]) => [id, String(value || '')])
      const after = await act('sign', {
        values: Object.fromEntries(values),
        signature,
        form: page.form,
        day: localToday(),
        seconds: Math.round((Date.now() - opened.current) / 1000),
      })
      forgetTyped(page)
      ceremony.confirm()
      onEnd(after)
    })
  const decline = async (reason: string) => {
    await run(async () => {
      const after = await act('decline', { reason })
      forgetTyped(page)
      ceremony.decline(reason)
      onEnd(after)
    })
    setDeclining(false)
  }

  if (!agreement || !signer) return null
  const isReviewing = state === 'reviewing' || state === 'idle'
  const hasProgress = sender.look?.has_progress !== false
  const failure = error && (
    <Notice tone="destructive" className="text-base">
      {error}
    </Notice>
  )
  const DocumentIcon = showsDocument ? X : FileText

  return (
    <div ref={room} className="flex min-h-full flex-col bg-(--signing-page,var(--muted))">
      <CeremonyHeader
        page={page}
        buttons={
          <>
            {corner}
            {!isWide && !isReviewing && (
              <button
                type="button"
                onClick={() => setShowsDocument(!showsDocument)}
                className="flex h-10 shrink-0 items-center gap-1.5 rounded-lg bg-accent px-3 font-medium text-base"
              >
                <DocumentIcon aria-hidden className="size-4" />
                {showsDocument ? 'Close' : 'Document'}
              </button>
            )}
          </>
        }
      >
        {hasProgress && !isReviewing && !isWide && (
          <div className="mx-auto max-w-md px-4 pb-2">
            <CeremonyStepper currentPhase={state} />
          </div>
        )}
      </CeremonyHeader>

      <div className="mx-auto flex w-full max-w-7xl flex-1 flex-col gap-6 px-3 pt-4 pb-24 sm:px-4 lg:grid lg:grid-cols-[minmax(0,1fr)_26rem] lg:items-start lg:pb-8">
        <aside
          ref={steps}
          className={
            isWide
              ? 'sticky top-20 order-last flex flex-col gap-5 rounded-2xl border bg-card p-5'
              : `mx-auto flex w-full max-w-lg flex-col gap-4 px-1 ${showsDocument ? 'hidden' : ''}`
          }
        >
          {hasProgress && isWide && <CeremonyStepper currentPhase={state} />}
          {back && (
            <button
              type="button"
              disabled={busy}
              onClick={back}
              className="-mb-2 flex h-9 w-fit items-center gap-1.5 text-base text-muted-foreground hover:text-foreground"
            >
              <ArrowLeft aria-hidden className={dir === 'rtl' ? 'size-4 rotate-180' : 'size-4'} />
              Back
            </button>
          )}
          {signer.stands_in_for && (
            <Notice className="text-base">
              {t.review.inPlaceOf.replace('{name}', () => signer.stands_in_for ?? '')}
            </Notice>
          )}
          {isReviewing && (
            <>
              {failure}
              <ReviewStep
                message={agreement.message || sender.welcome}
                signerName={signer.name}
                fields={fields}
                continueLabel={sender.look?.button}
                onContinue={beginFilling}
                onDecline={() => setDeclining(true)}
              />
            </>
          )}
          {state === 'filling' && (
            <FillStep
              fields={toFill}
              filledFields={filledFields}
              onFill={fill}
              onLookAt={lookAt}
              onContinue={ceremony.beginSigning}
            />
          )}
          {state === 'signing' && !hasInitialled && (
            <SignStep
              key="initials"
              title="Your initials"
              signerName={initials(signer.name)}
              onSignatureComplete={(picture) => signAll('initials', picture)}
              onContinue={() => setInitialled(true)}
            />
          )}
          {state === 'signing' && hasInitialled && (
            <SignStep
              key="signature"
              signerName={signer.name}
              signature={signature}
              busy={busy}
              onSignatureComplete={(picture) => {
                setSignature(picture)
                signAll('signature', picture)
              }}
              onContinue={consent}
            >
              <label className="flex cursor-pointer items-start gap-3 rounded-xl border border-input bg-field p-4 text-base">
                <input
                  type="checkbox"
                  checked={hasConsented}
                  onChange={(event) => setConsented(event.target.checked)}
                  className="tick-box mt-0.5 size-5 shrink-0"
                />
                {t.review.consent}
              </label>
              {failure}
            </SignStep>
          )}
          {state === 'confirming' && (
            <>
              {failure}
              <ConfirmStep
                documentTitle={agreement.title}
                fieldsFilledCount={fields.filter(({ id }) => filledFields[id]).length}
                busy={busy}
                onConfirm={confirm}
                onDecline={() => setDeclining(true)}
              />
            </>
          )}
        </aside>
        <div
          ref={document}
          className={isWide || isReviewing || showsDocument ? 'min-w-0' : 'hidden'}
        >
          <CeremonyDocument page={page} filledFields={filledFields} />
        </div>
      </div>

      {sender.look?.is_powered && (
        <p className="pb-4 text-center text-muted-foreground text-xs">Powered by Inkseal</p>
      )}

      {isDeclining && (
        <DeclineDialog
          documentTitle={agreement.title}
          loading={busy}
          onCancel={() => setDeclining(false)}
          onConfirm={decline}
        />
      )}
    </div>
  )
}
