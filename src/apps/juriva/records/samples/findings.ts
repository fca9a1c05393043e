/*
 * Pairs each usual requirement with a prepared reading of a contract and derives the status from
 * what the reading contains. The list is built anew on each call and dated two days back.
 */
import { usualRequirements } from '#lib/legal/compliance.ts'
import type { Finding } from '../findings.ts'

/**
 * No remediation means compliant. With one, a quote makes it a warning, and no quote makes it
 * non-compliant, as with the missing bribery clause.
 */
type Found = [details: string, quote?: string, remediation?: string]

/**
 * Matched to usualRequirements by position alone, so a reading moved or inserted here lands on
 * another requirement.
 */
const found: Found[] = [
  ['The seller’s law applies.', 'This agreement is governed by the law of the seat of the seller.'],
  ['Talks first, then arbitration.', 'Disputes go to arbitration if talks fail for 30 days.'],
  [
    'Names the law, but nobody who answers for it.',
    'The parties observe the law on data protection.',
    'Name who is responsible, and add a processing agreement.',
  ],
  ['Lists five events.', 'Neither party answers for war, flood, fire, epidemic or strike.'],
  ['Capped at the price.', 'The seller’s liability does not exceed the purchase price.'],
  [
    'No clause against bribery.',
    undefined,
    'Add that neither side gave or promised anything to an official.',
  ],
  ['All rights pass on closing.', 'On closing, all trade marks and recipes pass to the buyer.'],
  [
    'Notice is possible, but without a time.',
    'Either party may end this agreement by notice.',
    'Say how many days before.',
  ],
  ['Holds for three years.', 'What the parties learn stays secret for three years.'],
  ['The seller covers old taxes.', 'The seller holds the buyer harmless from taxes until closing.'],
  ['Only with consent.', 'No party assigns this agreement without the other’s consent.'],
  [
    'Mentioned without an amount.',
    'The seller keeps the plant insured until closing.',
    'Name the least sum insured.',
  ],
]

/** The checklist of one contract, read on one day. */
export const sampleFindings = (): Finding[] =>
  usualRequirements.map((requirement, n) => {
    // A requirement past the end of the readings gets empty details and, having no remediation,
    // counts as compliant. Absent quotes and remediations become null.
    const [details, quote = null, remediation = null] = found[n] ?? ['']
    return {
      id: String(n + 1),
      ...requirement,
      status: !remediation ? 'compliant' : quote ? 'warning' : 'non-compliant',
      details,
      quote,
      remediation,
      checked_at: new Date(Date.now() - 2 * 86_400_000).toISOString(),
    }
  })
