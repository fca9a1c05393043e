import { callFunction } from '#core/data/functions.ts'
import { isObject, type JsonObject, readFilled, readList, readObject } from '#lib/read.ts'

/** What the AI says of an agreement: the `result` of one action. */
export type AiAnswer = JsonObject

export type AiAction =
  | 'summarize'
  | 'analyze_risk'
  | 'detect_fields'
  | 'find_obligations'
  | 'compose_message'
  | 'suggest_order'

/** Has the server read an agreement's text. An answer without a result is none. */
export async function askAboutAgreement(
  action: AiAction,
  payload: { documentId: string; signerNames?: string[] },
  signal: AbortSignal,
): Promise<AiAnswer> {
  const { result } = readObject(await callFunction('inkseal-ai', { action, payload }, signal))
  if (!isObject(result)) throw new Error('The AI gave no answer. Please try again.')
  return result
}

export const textsIn = (value: unknown): string[] =>
  readList(value).flatMap((item) => readFilled(item) ?? [])

export const recordsIn = (value: unknown): JsonObject[] => readList(value).filter(isObject)

export type Severity = 'low' | 'medium' | 'high' | 'critical'
export const severityLabels: Record<Severity, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  critical: 'Critical',
}
export const severityOf = (value: unknown): Severity =>
  typeof value === 'string' && Object.hasOwn(severityLabels, value) ? (value as Severity) : 'medium'

/** Critical counts and looks like high. */
export const isHigh = (severity: Severity): boolean =>
  severity === 'high' || severity === 'critical'
export const severityTone = (severity: Severity) =>
  isHigh(severity) ? 'destructive' : severity === 'medium' ? 'warning' : 'success'
