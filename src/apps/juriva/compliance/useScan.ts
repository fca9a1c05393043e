/*
 * Checks a document in several calls of juriva-ai, one after another, and tells how far it is. A
 * step asks for the requirements that its filter picks, the last one sends only names, and then
 * the findings are refreshed. A single state holds either the step at work or the error, so a new
 * step clears an old error.
 */
import { useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { complianceSteps, type Requirement } from '#lib/legal/compliance.ts'

interface Scan {
  /** Which step is at work. */
  step?: number
  error?: Error
}

/** Reads a document step by step. Each message stands for as long as its step takes. */
export function useScan(workspaceId: string) {
  const [{ step, error }, setScan] = useState<Scan>({})
  const { beginWork, stopWork } = useStoppableWork()

  async function scan(documentId: string, requirements: readonly Requirement[]) {
    const signal = beginWork()
    const check = (asked: readonly Requirement[], readFor?: string[]) =>
      callFunction(
        'juriva-ai',
        {
          action: 'check',
          workspaceId,
          documentId,
          requirements: asked.map(({ requirement, category, severity, details, remediation }) => ({
            requirement,
            category,
            severity,
            ...(details && { details }),
            ...(remediation && { remediation }),
          })),
          ...(readFor && { readFor }),
        },
        signal,
      )
    try {
      for (const [n, { asks }] of complianceSteps.entries()) {
        setScan({ step: n })
        // A step between the first and the last is skipped when no requirement falls to it.
        const asked = asks ? requirements.filter(asks) : []
        // The first step opens the document, and the last one closes the report.
        if (n === complianceSteps.length - 1) {
          await check(
            [],
            requirements.map(({ requirement }) => requirement),
          )
          await refreshTables(['juriva_findings'])
        } else if (n === 0 || asked.length > 0) await check(asked)
      }
      setScan({})
    } catch (cause) {
      // Steps done before a failure or a stop may have left findings, so the list is refreshed
      // here too.
      void refreshTables(['juriva_findings'])
      // A stop is no error and only ends the run.
      setScan(signal.aborted ? {} : { error: cause as Error })
    }
  }
  // Progress counts the steps before the current one: of 4 steps, the third at work gives 2 / 4 =
  // 0.5.
  return {
    scan,
    stop: stopWork,
    error,
    isRunning: step !== undefined,
    message: step === undefined ? undefined : complianceSteps[step]?.message,
    progress: (step ?? 0) / complianceSteps.length,
  }
}
