/*
 * Sends every question about contracts to the 'pactora-ai' function and holds the state that the
 * panels draw from. All operations go through ask, which keeps the busy state, drops empty fields
 * and turns a failure into a notice and undefined. Clause analyses also pass through judge, which
 * files them by clause id, and both the single and the batch operation build on it. The other
 * operations store nothing and leave the answer to their caller.
 */
import { useRef, useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { BackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { toast } from '#core/ui/toast.tsx'
import { usePactora } from '../parts/usePactora.ts'
import type { ContractClause } from '../records/clauses.ts'
import type { ClauseAnalysis, ContractAnswers, ContractQuestion } from './contractAi.ts'

/**
 * Milliseconds between two clauses of a batch.
 */
const pause = 500
/**
 * Allows undefined so that callers can pass optional fields as they are; ask leaves them out.
 */
type Payload = Record<string, string | undefined>

/** One notice for each failure, in words that say what to do. */
function tell(error: unknown): void {
  // Whatever isn't a BackendError is treated as 'unknown' and told with its own text.
  const { kind, message } =
    error instanceof BackendError ? error : { kind: 'unknown', message: String(error) }
  if (kind === 'throttled') {
    toast.error('AI rate limit reached', { description: 'Please try again in a moment.' })
  } else if (kind === 'cap_exceeded') {
    toast.error('AI credits exhausted', { description: message })
  } else if (kind === 'server') {
    toast.error('AI temporarily unavailable', { description: 'Please try again shortly.' })
  } else if (kind === 'network' || kind === 'unknown') {
    toast.error('AI request failed', { description: message })
  } else toast.error('AI analysis failed', { description: message })
}

/** All help that a model gives with contracts. Each operation gives its result, or nothing once it has told why. */
export function useContractAi() {
  const { workspaceId } = usePactora()
  // A ref and not state, so that overlapping requests count on the current number and not on one
  // from an older render. With two under way, the first to end leaves 1 and isAnalyzing stays
  // true; the second leaves 0 and clears it.
  const running = useRef(0)
  const { beginWork } = useStoppableWork()
  const [isAnalyzing, setAnalyzing] = useState(false)
  const [analysisResults, setResults] = useState<ReadonlyMap<string, ClauseAnalysis>>(new Map())
  // Undefined whenever no batch is running.
  const [batchProgress, setProgress] = useState<{ done: number; total: number }>()

  // The type parameter ties the answer to the action: 'summarize_contract' gives the summary type
  // or undefined. A failed request is caught here, so callers test the result and need no catch of
  // their own.
  async function ask<Question extends ContractQuestion>(
    action: Question,
    payload: Payload,
  ): Promise<ContractAnswers[Question] | undefined> {
    running.current += 1
    setAnalyzing(true)
    const signal = beginWork()
    try {
      // Keeps only fields with text in them: { title: '', content: 'abc' } is sent as { content:
      // 'abc' }.
      const given = Object.fromEntries(
        Object.entries(payload).flatMap(([name, value]) => (value ? [[name, value]] : [])),
      )
      const { result } = await callFunction(
        'pactora-ai',
        {
          action,
          workspaceId: workspaceId ?? '',
          payload: given as Record<string, string> & { contractId: string },
        },
        signal,
      )
      return result as ContractAnswers[Question]
    } catch (error) {
      // A stopped request also ends up here, but the stop was asked for, so it gets no notice. The
      // caller receives undefined either way.
      if (!signal.aborted) tell(error)
      return undefined
    } finally {
      running.current -= 1
      // Another operation may still be on its way.
      setAnalyzing(running.current > 0)
    }
  }

  const judge = async (clause: ContractClause) => {
    const analysis = await ask('analyze_clause', {
      clauseId: clause.id,
      title: clause.title,
      clauseType: clause.clause_type,
      body: clause.body,
      jurisdiction: clause.jurisdiction_tags.join(', '),
    })
    // Copies into a new Map, because React takes the same object for no change. Starting from the
    // held value keeps results that arrived in the meantime, and judging a clause again replaces
    // its entry.
    if (analysis) setResults((held) => new Map(held).set(clause.id, analysis))
    return analysis
  }

  return {
    isAnalyzing,
    analysisResults,
    batchProgress,
    // Empties what is stored but stops nothing: a request still on its way adds its analysis when
    // it ends.
    clearResults: () => setResults(new Map()),
    async analyzeClause(clause: ContractClause) {
      const analysis = await judge(clause)
      if (analysis) {
        const { risk_score, risk_level } = analysis
        toast.success('Clause analyzed', {
          description: `Risk score: ${risk_score}/100 (${risk_level})`,
        })
      }
      return analysis
    },
    /** One after the other, with a moment between them. */
    async analyzeMultipleClauses(clauses: readonly ContractClause[]) {
      // Holds this batch alone, whereas analysisResults also keeps analyses from earlier calls.
      const found = new Map<string, ClauseAnalysis>()
      setProgress({ done: 0, total: clauses.length })
      for (const [i, clause] of clauses.entries()) {
        // The first clause starts at once, so three clauses wait twice, 1000 ms in all.
        if (i > 0) await new Promise((resolve) => setTimeout(resolve, pause))
        const analysis = await judge(clause)
        if (analysis) found.set(clause.id, analysis)
        // Counts clauses tried, not clauses analyzed. If one of three fails, progress still
        // reaches 3 of 3 while found holds two, and the notice says 2 clauses.
        setProgress({ done: i + 1, total: clauses.length })
      }
      setProgress(undefined)
      toast.success(`Analyzed ${found.size} clause${found.size === 1 ? '' : 's'}`)
      return found
    },
    suggestClause: (payload: Payload) => ask('suggest_clause', payload),
    summarizeContract: (payload: Payload) => ask('summarize_contract', payload),
    extractObligations: (payload: Payload) => ask('extract_obligations', payload),
    getRedlineSuggestions: (payload: Payload) => ask('redline_suggestions', payload),
    getPlainLanguageSummary: (body: string) => ask('plain_language_summary', { body }),
    generateTemplate: (payload: Payload) => ask('generate_template', payload),
    reviewContract: (contractId: string) => ask('review_contract', { contractId }),
  }
}

/**
 * Derived from the hook, so panels that take ai as a prop follow its changes without a second list
 * of operations.
 */
export type ContractAi = ReturnType<typeof useContractAi>
