import { useMemo, useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { BackendError } from '#core/data/errors.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Confidence, confidenceLevels } from '#lib/notes/extractionBlocks.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useSafes } from '../../records/safes.ts'
import type { ExtractionDebugInfo } from './debugInfo.ts'
import type { DocumentDraft } from './documentDraft.ts'
import { extractFile } from './extractFile.ts'
import type { ExtractionWarning } from './fileResult.ts'
import { instrumentValueMatcher } from './matchInstrumentType.ts'
import { mostBytes } from './readFile.ts'
import { type SafeDraft, type SafeFields, typedSafeDraft } from './safeDraft.ts'
import { type SaveProgress, saveRecords } from './saveDrafts.ts'
import { summariseBatchExtraction } from './summariseBatch.ts'
import { summariseSelection, validateDocumentDraft, validateSafeDraft } from './validateDrafts.ts'

interface Review {
  step: 'upload' | 'preview'
  safeDrafts: SafeDraft[]
  docDrafts: DocumentDraft[]
  notes: string
  confidence?: Confidence
  warnings: ExtractionWarning[]
  debugInfos: ExtractionDebugInfo[]
}

const nothing: Review = {
  step: 'upload',
  safeDrafts: [],
  docDrafts: [],
  notes: '',
  warnings: [],
  debugInfos: [],
}

/** Of two, the one that promises less. */
const lowerOf = (a: Confidence | undefined, b: Confidence | undefined) =>
  confidenceLevels.findLast((level) => level === a || level === b)

const joinTexts = (...texts: (string | undefined)[]) => texts.filter(Boolean).join(' ')

export interface ExtractionProgress {
  current: number
  total: number
  fileName: string
}

/** Documents on their way into the company's records: read, checked by a person, and then saved. */
export function useDocumentReview() {
  const { companyId, settings } = useEquity()
  const { user, profile } = useAuth()
  const { allSafes, isLoading } = useSafes(companyId)
  const { beginWork, stopWork } = useStoppableWork()
  const [review, setReview] = useState(nothing)
  const [reading, setReading] = useState<ExtractionProgress>()
  const [saving, setSaving] = useState<SaveProgress>()
  const [failures, setFailures] = useState<ReadonlyMap<string, string>>(new Map())
  const { safeDrafts, docDrafts } = review

  /** True when something was found. */
  const extractFiles = async (
    chosen: readonly File[],
    { append = false } = {},
  ): Promise<boolean> => {
    for (const { name, size } of chosen) {
      if (size > mostBytes) toast.error(`${name} is larger than 10 MB — skipped.`)
    }
    const files = chosen.filter(({ size }) => size <= mostBytes)
    const [first] = files
    if (!first || reading) return false

    const total = files.length
    setReading({ current: 0, total, fileName: total === 1 ? first.name : `${total} files` })
    const batch: Review = {
      ...nothing,
      safeDrafts: [],
      docDrafts: [],
      warnings: [],
      debugInfos: [],
    }
    const matcher = instrumentValueMatcher(settings.region)
    let failed = 0
    const signal = beginWork()
    try {
      for (const [i, file] of files.entries()) {
        if (signal.aborted) return false
        setReading({ current: i, total, fileName: file.name })
        try {
          const result = await extractFile(file, companyId, matcher, allSafes, signal)
          batch.safeDrafts.push(...result.safeDrafts)
          batch.docDrafts.push(...result.docDrafts)
          batch.notes = joinTexts(batch.notes, result.notes)
          batch.confidence = result.confidence ?? batch.confidence
          if (result.warning) batch.warnings.push(result.warning)
          if (result.debug) batch.debugInfos.push(result.debug)
        } catch (error) {
          if (signal.aborted) return false
          failed++
          const isAiMissing = error instanceof BackendError && error.kind === 'model_unavailable'
          toast.error((error instanceof Error && error.message) || `Failed: ${file.name}`, {
            ...(isAiMissing && { id: 'ai-missing' }),
          })
        }
        setReading({ current: i + 1, total, fileName: file.name })
      }
    } finally {
      setReading(undefined)
    }

    const count = batch.safeDrafts.length + batch.docDrafts.length
    if (count === 0 && batch.warnings.length === 0) {
      if (failed === 0) toast.warning('No instruments or documents could be extracted.')
      return false
    }
    const head = batch.safeDrafts[0] ?? batch.docDrafts[0]
    if (!append && head) head.expanded = true
    setReview((before) =>
      append
        ? {
            step: 'preview',
            safeDrafts: [...before.safeDrafts, ...batch.safeDrafts],
            docDrafts: [...before.docDrafts, ...batch.docDrafts],
            notes: joinTexts(before.notes, batch.notes),
            confidence: lowerOf(before.confidence, batch.confidence),
            warnings: [...before.warnings, ...batch.warnings],
            debugInfos: [...before.debugInfos, ...batch.debugInfos],
          }
        : { ...batch, step: 'preview' },
    )
    const { level, message } = summariseBatchExtraction({
      files: total,
      safes: batch.safeDrafts.length,
      documents: batch.docDrafts.length,
      duplicates: batch.safeDrafts.filter(({ isDuplicate }) => isDuplicate).length,
      failures: failed,
      warnings: batch.warnings.length,
    })
    toast[level](message)
    return count > 0
  }

  const safeValidations = useMemo(
    () => new Map(safeDrafts.map((draft) => [draft.id, validateSafeDraft(draft)])),
    [safeDrafts],
  )
  const docValidations = useMemo(
    () =>
      new Map(
        docDrafts.map((draft) => [
          draft.id,
          validateDocumentDraft(draft, companyId, draft.sourceFile, settings.currency),
        ]),
      ),
    [docDrafts, companyId, settings.currency],
  )
  const selection = summariseSelection(safeDrafts, docDrafts, safeValidations, docValidations)

  /** True when everything chosen was saved. */
  const saveDrafts = async (mode: 'close' | 'addAnother' = 'close'): Promise<boolean> => {
    const { validSelected, validSelectedDocs, totalReadyToSave } = selection
    if (totalReadyToSave === 0) {
      toast.error('Select at least one valid record to save.')
      return false
    }
    const { saved, failures: failed } = await saveRecords({
      safes: validSelected,
      documents: validSelectedDocs,
      companyId,
      companyCurrency: settings.currency,
      actor: { id: user?.id, name: profile?.display_name, email: user?.email },
      onProgress: setSaving,
    })
    setSaving(undefined)
    setFailures(failed)

    const repeated = safeDrafts.filter(({ isDuplicate }) => isDuplicate)
    const savedAgain = repeated.filter(({ id }) => saved.has(id)).length
    const leftOut = repeated.filter(({ selected }) => !selected).length
    const description =
      [
        savedAgain > 0 && `${plural(savedAgain, 'possible duplicate')} saved.`,
        leftOut > 0 && `${plural(leftOut, 'possible duplicate')} left out.`,
      ]
        .filter(Boolean)
        .join(' ') || undefined
    const details = description ? { description, duration: 8000 } : undefined
    if (saved.size > 0) {
      const some = failed.size > 0 ? ` (${failed.size} failed)` : ''
      toast.success(`Saved ${plural(saved.size, 'record')}${some}.`, details)
    } else {
      toast.error('Could not save any record. Check fields and try again.', details)
    }
    // What was saved goes, or the next press would save it again.
    const isLeft = ({ id }: { id: string }) => !saved.has(id)
    setReview((before) => ({
      ...before,
      step: mode === 'addAnother' && saved.size > 0 ? 'upload' : before.step,
      safeDrafts: before.safeDrafts.filter(isLeft),
      docDrafts: before.docDrafts.filter(isLeft),
    }))
    return failed.size === 0
  }

  return {
    ...review,
    /** Before that, nobody could say which instruments the company has already. */
    isReady: !isLoading,
    reading,
    saving,
    failures,
    safeValidations,
    docValidations,
    selection,
    extractFiles,
    /** What was not read by then costs nothing. */
    stopReading: stopWork,
    saveDrafts,
    setStep: (step: Review['step']) => setReview((before) => ({ ...before, step })),
    /** Terms that somebody types, or that were pasted without an AI to read them. */
    addTyped: (terms: Partial<SafeFields>) =>
      setReview((before) => ({
        ...before,
        step: 'preview',
        safeDrafts: [...before.safeDrafts, typedSafeDraft(terms)],
      })),
    changeSafes: (change: (draft: SafeDraft) => SafeDraft) =>
      setReview((before) => ({ ...before, safeDrafts: before.safeDrafts.map(change) })),
    changeDocuments: (change: (draft: DocumentDraft) => DocumentDraft) =>
      setReview((before) => ({ ...before, docDrafts: before.docDrafts.map(change) })),
  }
}

export type DocumentReview = ReturnType<typeof useDocumentReview>
