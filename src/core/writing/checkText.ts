import { BackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { type CheckAnalysis, englishYear, readabilityAt, scoreOf } from '#lib/writing/analysis.ts'
import { englishFindings } from '#lib/writing/englishFindings.ts'
import { type CheckIssue, placeFindings } from '#lib/writing/issues.ts'
import { keepWanted, type ProseloSettings } from '#lib/writing/settings.ts'
import { lintEnglish } from './checkEnglish.ts'

export interface CheckRequest {
  /** Whose budget a model is asked on. */
  workspaceId: string | undefined
  text: string
  /** A language's code, or "auto". */
  language: string
  model: string
  settings: ProseloSettings
  /** Whether a model is set up. */
  hasModel: boolean
}

export interface Checked {
  analysis: CheckAnalysis
  /** The model that answered; nothing when this device has checked the text. */
  model?: string
  /** Why the model, which was asked first, didn't help. */
  refusal?: Error
}

/** Checks a text with the chosen model. English is checked on this device where none can help. */
export async function checkText(
  { workspaceId, text, language, model, settings, hasModel }: CheckRequest,
  signal: AbortSignal,
): Promise<Checked> {
  let refusal: Error | undefined
  if (hasModel && workspaceId) {
    try {
      const body = { workspaceId, text, language, model, settings }
      const answer = await callFunction('proselo-check', body, signal)
      return {
        analysis: analysisOf(text, answer.issues, settings, answer.gradeLevel),
        model: answer.model,
      }
    } catch (error) {
      if (signal.aborted || (language !== 'auto' && language !== 'en')) throw error
      // Where none is set up, nobody expects one.
      const isMissing = error instanceof BackendError && error.kind === 'model_unavailable'
      if (!isMissing) refusal = error as Error
    }
  }
  const isEnglish = language === 'en'
  const lints =
    isEnglish || language === 'auto'
      ? await lintEnglish({
          text,
          isSurelyEnglish: isEnglish,
          isThorough: settings.sensitivity === 'high',
        })
      : undefined
  signal.throwIfAborted()
  if (!lints) {
    throw (
      refusal ??
      new BackendError('model_unavailable', 'Without an AI model, only English can be checked.')
    )
  }
  const findings = keepWanted(englishFindings(text, lints, settings.sensitivity), settings)
  return { analysis: analysisOf(text, placeFindings(text, findings), settings), refusal }
}

function analysisOf(
  text: string,
  issues: CheckIssue[],
  { readabilityTarget }: ProseloSettings,
  gradeLevel = englishYear(text),
): CheckAnalysis {
  return {
    score: scoreOf(text, issues),
    issues,
    ...(gradeLevel !== undefined && {
      readability: readabilityAt(gradeLevel, readabilityTarget),
    }),
  }
}
