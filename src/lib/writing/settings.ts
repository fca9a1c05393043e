import type { CheckType } from './issues.ts'

export interface ProseloSettings {
  /** A model's id. */
  defaultModel: string
  defaultLanguage: string
  defaultTone: string
  enabledChecks: Partial<Record<CheckType, boolean>>
  readabilityTarget: string
  compactView: boolean
  animations: boolean
  /** Checks by itself at each pause in writing. */
  autoAnalyze: boolean
  sensitivity: string
  ignoreCapitalization: boolean
  ignoreNumbers: boolean
  maxIssuesLimit: number
  issueGrouping: string
  showScoreRing: boolean
  showReadability: boolean
  highlightStyle: string
  confettiEnabled: boolean
  hapticEnabled: boolean
  soundEnabled: boolean
}

export const DEFAULT_SETTINGS: ProseloSettings = {
  defaultModel: 'google/gemini-3-flash-preview',
  defaultLanguage: 'auto',
  defaultTone: 'professional',
  enabledChecks: { grammar: true, spelling: true, punctuation: true, style: true },
  readabilityTarget: 'moderate',
  compactView: false,
  animations: true,
  autoAnalyze: false,
  sensitivity: 'medium',
  ignoreCapitalization: false,
  ignoreNumbers: false,
  maxIssuesLimit: 50,
  issueGrouping: 'type',
  showScoreRing: true,
  showReadability: true,
  highlightStyle: 'underline',
  confettiEnabled: true,
  hapticEnabled: true,
  soundEnabled: false,
}

/** The settings that shape what a check finds. */
export type CheckRules = Pick<
  ProseloSettings,
  | 'defaultTone'
  | 'enabledChecks'
  | 'readabilityTarget'
  | 'sensitivity'
  | 'ignoreCapitalization'
  | 'ignoreNumbers'
  | 'maxIssuesLimit'
>

interface Kept {
  type: CheckType
  original: string
  correction: string
}

/** Leaves out what the writer doesn't want to hear of, whoever found it. */
export function keepWanted<Finding extends Kept>(
  findings: readonly Finding[],
  { enabledChecks, ignoreCapitalization, ignoreNumbers, maxIssuesLimit }: CheckRules,
): Finding[] {
  return findings
    .filter(
      ({ type, original, correction }) =>
        enabledChecks[type] &&
        !(ignoreCapitalization && original.toLowerCase() === correction.toLowerCase()) &&
        !(ignoreNumbers && /\d/.test(original)),
    )
    .slice(0, maxIssuesLimit)
}
