import { callFunction } from '#core/data/functions.ts'
import { answerLegalResearchQuery, type LegalResearchAnswer } from '#lib/legal/research.ts'
import { pageList } from '../parts/pageList.ts'
import { isSample } from '../records/sampled.ts'

export interface Question {
  scopeId: string
  text: string
  /** Whose papers are read as well. */
  matterId: string
  /** Without a model, the sources are searched for the question's words. */
  hasModel: boolean
}

/** A record that an answer rests on. */
export interface NamedSource {
  kind: 'precedent' | 'citation' | 'document'
  title: string
  record: string
}

export interface Researched {
  claims: { text: string; sources: { id: string; quote: string }[] }[]
  /** What the model named without a source. */
  unverified: { name: string; why: string }[]
  sources: (NamedSource & { id: string })[]
}

export interface Found {
  found: (NamedSource & { quote: string })[]
}

export interface Exchange {
  id: string
  question: string
  answer: LegalResearchAnswer | Researched | Found
}

/** What was asked stays until the page is loaded anew: nobody pays for an answer twice. */
export const exchanges = pageList<Exchange>()

export async function ask(
  { scopeId, text, matterId, hasModel }: Question,
  signal: AbortSignal,
): Promise<Exchange> {
  const exchange = { id: crypto.randomUUID(), question: text }
  if (isSample(scopeId)) return { ...exchange, answer: answerLegalResearchQuery(text) }
  const answer = await callFunction(
    'juriva-ai',
    {
      action: hasModel ? 'research' : 'search',
      workspaceId: scopeId,
      question: text,
      ...(matterId && { matterId }),
    },
    signal,
  )
  return { ...exchange, answer: answer as unknown as Researched | Found }
}
