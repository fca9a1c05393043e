/*
 * Gives the type of each answer from the model, keyed by the name of the action that asks for it.
 * The ask function in useContractAi takes such a key and derives its return type from it, so each
 * panel gets the fields of its own question. These are types alone and do nothing at run time.
 */
import type { RiskLevel } from '#lib/contracts/contracts.ts'

export interface ClauseAnalysis {
  risk_score: number
  risk_level: RiskLevel
  explanation: string
  /**
   * This and the two lists below may be absent or null, so a reader has to allow for both.
   */
  plain_language?: string | null
  issues?: string[] | null
  suggestions?: string[] | null
}

export interface FoundObligation {
  priority: 'high' | 'medium' | 'low'
  type: string
  /**
   * The due date in words, which is what ObligationFacts shows. It is required, whereas due_date
   * may be absent or null.
   */
  due_date_text: string
  due_date?: string | null
  description: string
  obligated_party: string
}

/** What each question to the model is answered with. */
export interface ContractAnswers {
  analyze_clause: ClauseAnalysis
  suggest_clause: { title: string; body: string; clause_type?: string | null }
  summarize_contract: {
    summary: string
    key_terms: { term: string; detail: string }[]
    risk_areas: string[]
    parties_involved: string[]
    duration?: string | null
  }
  extract_obligations: { obligations: FoundObligation[] }
  redline_suggestions: {
    overall_assessment: string
    suggestions: {
      severity: 'critical' | 'important' | 'minor'
      original_text: string
      suggested_text: string
      reason: string
    }[]
  }
  plain_language_summary: { summary: string; key_points: string[]; watch_out_for: string[] }
  generate_template: {
    name: string
    description: string
    content: string
    variables?: string[] | null
  }
  /**
   * Unlike ClauseAnalysis this has a score but no risk_level.
   */
  review_contract: {
    risk_score: number
    explanation: string
    summary: string
    obligations: FoundObligation[]
    /** Somebody changed the contract while the model read it, so its risk isn't on record. */
    is_outdated?: boolean
  }
}

/**
 * Grows by itself when an entry is added to ContractAnswers.
 */
export type ContractQuestion = keyof ContractAnswers
