import { ClipboardCopy, ClipboardPaste, Keyboard, Plus, SlidersHorizontal } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { buildBatchReportRows, formatBatchReport } from './batchReport.ts'
import { CapTypeReviewItem } from './CapTypeReviewItem.tsx'
import { DocumentDraftCard } from './DocumentDraftCard.tsx'
import { ExtractionDebugPanel } from './ExtractionDebugPanel.tsx'
import { ExtractionWarningsPanel } from './ExtractionWarningsPanel.tsx'
import { instrumentValueMatcher } from './matchInstrumentType.ts'
import { readPastedTerms } from './pastedTerms.ts'
import { documentFileKinds } from './readFile.ts'
import { SafeDraftCard } from './SafeDraftCard.tsx'
import { SharedTermsDialog } from './SharedTermsDialog.tsx'
import { hasCap } from './safeDraft.ts'
import { type DocumentReview, useDocumentReview } from './useDocumentReview.ts'
import { warningsOfDraft } from './validateDrafts.ts'

interface UploadSafeDialogProps {
  /** Documents that were chosen elsewhere; they are read at once. */
  files?: readonly File[]
  onClose: () => void
}

/** Reads SAFEs, notes and other equity documents, has people check them, and saves their records. */
export function UploadSafeDialog({ files, onClose }: UploadSafeDialogProps) {
  const review = useDocumentReview()
  const { step, reading, saving, selection, safeDrafts, docDrafts } = review
  const [busy, run] = useBusy()
  // Kept here, so that it is still there when nothing could read it.
  const [pasted, setPasted] = useState('')
  const hasDrafts = safeDrafts.length + docDrafts.length > 0

  // Read once, however often this renders.
  const given = useRef<readonly File[]>(undefined)
  useEffect(() => {
    if (!files?.length || !review.isReady || given.current === files) return
    given.current = files
    void review.extractFiles(files)
  }, [files, review.isReady, review.extractFiles])

  const save = (mode: 'close' | 'addAnother') =>
    run(async () => {
      if (selection.totalReadyToSave > 0 && !(await confirmTerms(review))) return
      const isDone = await review.saveDrafts(mode)
      if (isDone && mode === 'close') onClose()
    })

  return (
    <Dialog
      open
      onOpenChange={() => !busy && onClose()}
      title="Add from documents"
      description={
        step === 'upload'
          ? 'SAFEs, notes, term sheets, grants, warrants and valuations.'
          : 'Compare each value with its source. Nothing is stored until you save.'
      }
      size={step === 'upload' ? 'lg' : 'xl'}
    >
      <DialogBody data-dirty={hasDrafts ? '' : undefined} className="pb-1">
        {reading ? (
          <div className="flex flex-col items-center gap-3 py-10">
            <Progress
              label={`Reading ${reading.fileName}`}
              value={reading.current}
              max={reading.total}
              valueText={`${reading.current} of ${reading.total}`}
              className="w-full"
            />
            <Button size="sm" variant="outline" onClick={review.stopReading}>
              Stop
            </Button>
          </div>
        ) : step === 'upload' ? (
          <UploadStep review={review} pasted={pasted} onPaste={setPasted} />
        ) : (
          <ReviewStep review={review} />
        )}
      </DialogBody>
      <DialogFooter>
        {saving && (
          <Progress
            label={`Saving ${saving.label}`}
            value={saving.current}
            max={saving.total}
            valueText={`${saving.current} of ${saving.total}`}
            className="mr-auto w-72"
          />
        )}
        {step === 'upload' && hasDrafts && (
          <Button variant="ghost" className="mr-auto" onClick={() => review.setStep('preview')}>
            Back to the review
          </Button>
        )}
        <DialogClose disabled={busy}>Cancel</DialogClose>
        {step === 'preview' && (
          <>
            <Button
              variant="outline"
              disabled={busy || Boolean(reading)}
              onClick={() => save('addAnother')}
            >
              Save and add another
            </Button>
            <Button busy={busy} disabled={Boolean(reading)} onClick={() => save('close')}>
              {`Save ${plural(selection.totalReadyToSave, 'record')}`}
            </Button>
          </>
        )}
      </DialogFooter>
    </Dialog>
  )
}

/** Asks about what the documents didn't surely say, and about terms that are unusual. */
async function confirmTerms({ selection }: DocumentReview): Promise<boolean> {
  const points = selection.validSelected.flatMap((draft) => {
    const name = draft.investor_name.trim()
    const assumed =
      draft.cap_type_inferred &&
      `${name}: the cap is taken as ${draft.cap_type === 'pre_money' ? 'pre' : 'post'}-money, which the document doesn't surely say.`
    const unusual = warningsOfDraft(draft).map(({ message }) => `${name}: ${message}`)
    return [...(assumed ? [assumed] : []), ...unusual]
  })
  if (points.length === 0) return true
  return confirm({
    title: 'Are these terms as agreed?',
    description: (
      <ul className="flex max-h-60 list-disc flex-col gap-1 overflow-y-auto pl-4">
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    ),
    confirmLabel: 'Save them',
    cancelLabel: 'Look again',
  })
}

interface UploadStepProps {
  review: DocumentReview
  pasted: string
  onPaste: (text: string) => void
}

function UploadStep({ review, pasted, onPaste }: UploadStepProps) {
  const { settings } = useEquity()
  const isAiReady = useAiReady()
  const append = review.safeDrafts.length + review.docDrafts.length > 0

  const addPasted = async () => {
    if (isAiReady) {
      const file = new File([pasted], 'Pasted text.txt', { type: 'text/plain' })
      if (await review.extractFiles([file], { append })) onPaste('')
      return
    }
    const found = readPastedTerms(pasted, instrumentValueMatcher(settings.region))
    if (!found) {
      toast.warning('Name each term on a line of its own, such as "Investor: Ada Lind".')
      return
    }
    review.addTyped(found.terms)
    // What was left out stays to be read again.
    onPaste(found.unread.join('\n'))
    if (found.unread.length > 0) {
      const description = found.unread.join('\n')
      toast.warning('Some lines were not understood. Enter them by hand.', {
        description,
        duration: 12_000,
      })
    }
  }

  return (
    <>
      <AiNotice>Paste the terms line by line, or enter them by hand.</AiNotice>
      <FileDrop
        multiple
        disabled={!isAiReady}
        accept={documentFileKinds}
        hint="PDF, Word, text and pictures, up to 10 MB each. They are read by AI."
        onFiles={(files) => review.extractFiles(files, { append })}
      />
      <Field label="Or paste the terms">
        <Textarea
          value={pasted}
          placeholder={'Investor: Ada Lind\nAmount: 250,000\nValuation cap: 8,000,000'}
          onChange={(event) => onPaste(event.target.value)}
        />
      </Field>
      <div className="flex gap-2">
        <Button variant="outline" size="sm" disabled={!pasted.trim()} onClick={addPasted}>
          <ClipboardPaste aria-hidden />
          Read pasted text
        </Button>
        <Button variant="outline" size="sm" onClick={() => review.addTyped({})}>
          <Keyboard aria-hidden />
          Enter by hand
        </Button>
      </div>
    </>
  )
}

function ReviewStep({ review }: { review: DocumentReview }) {
  const { safeDrafts, docDrafts, warnings, debugInfos, failures, selection } = review
  const [sharing, setSharing] = useState(false)
  const { selectedDrafts } = selection
  const unsureCaps = safeDrafts.filter(
    (draft) =>
      hasCap(draft) &&
      draft.originals &&
      (draft.cap_type_inferred || draft.cap_type !== draft.originals.cap_type),
  )
  const copyReport = async () => {
    const rows = buildBatchReportRows(safeDrafts, review.safeValidations)
    await copyText(formatBatchReport(rows), 'Report copied')
  }

  return (
    <>
      <ExtractionWarningsPanel warnings={warnings} />
      {review.notes && <p className="text-muted-foreground">{review.notes}</p>}
      <div className="flex shrink-0 items-center gap-2">
        <p className="mr-auto text-muted-foreground">
          {`${selection.totalReadyToSave} of ${safeDrafts.length + docDrafts.length} ready to save`}
          {selection.invalidSelectedCount > 0 &&
            `, ${plural(selection.invalidSelectedCount, 'chosen one')} with mistakes`}
        </p>
        <Button variant="outline" size="sm" onClick={() => review.setStep('upload')}>
          <Plus aria-hidden />
          Add more
        </Button>
        {selectedDrafts.length > 1 && (
          <Button variant="outline" size="sm" onClick={() => setSharing(true)}>
            <SlidersHorizontal aria-hidden />
            Set shared terms
          </Button>
        )}
        {debugInfos.length > 0 && (
          <Button variant="ghost" size="sm" onClick={copyReport}>
            <ClipboardCopy aria-hidden />
            Copy report
          </Button>
        )}
      </div>
      {safeDrafts.map((draft) => (
        <SafeDraftCard
          key={draft.id}
          draft={draft}
          validation={review.safeValidations.get(draft.id)}
          failure={failures.get(draft.id)}
          onChange={(change) =>
            review.changeSafes((each) => (each.id === draft.id ? { ...each, ...change } : each))
          }
        />
      ))}
      {docDrafts.map((draft) => (
        <DocumentDraftCard
          key={draft.id}
          draft={draft}
          validation={review.docValidations.get(draft.id)}
          failure={failures.get(draft.id)}
          onChange={(change) =>
            review.changeDocuments((each) => (each.id === draft.id ? { ...each, ...change } : each))
          }
        />
      ))}
      {unsureCaps.length > 0 && (
        <section className="shrink-0">
          <h3 className="mb-1.5 font-medium">How the caps count</h3>
          <ul className="divide-y rounded-lg border">
            {unsureCaps.map((draft) => (
              <CapTypeReviewItem
                key={draft.id}
                draft={draft}
                onSwitch={(cap_type) =>
                  review.changeSafes((each) =>
                    each.id === draft.id ? { ...each, cap_type, cap_type_inferred: false } : each,
                  )
                }
              />
            ))}
          </ul>
        </section>
      )}
      {debugInfos.length > 0 && <ExtractionDebugPanel infos={debugInfos} />}
      {sharing && (
        <SharedTermsDialog
          count={selectedDrafts.length}
          onApply={(terms) =>
            review.changeSafes((each) =>
              each.selected
                ? { ...each, ...terms, ...(terms.cap_type && { cap_type_inferred: false }) }
                : each,
            )
          }
          onClose={() => setSharing(false)}
        />
      )}
    </>
  )
}
