import { FileSignature, ListChecks } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { RoundRights } from '#lib/equity/scenarios/capitalAfterRound.ts'
import { choicesOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'
import { TERM_SHEET_CLAUSE_GROUPS, TERM_SHEET_RATINGS } from './ratings.ts'

/** What a term sheet offers, as far as everyone's shares depend on it. */
export interface OfferTerms {
  id: string
  firm: string
  partner?: string
  preMoney: number
  amount: number
  /** The new pool's part of all shares after the round, in percent. */
  poolPercent?: number
  /** How often the money comes back before others are paid. */
  preference?: number
  participation?: string
  /** Where participation is capped: a multiple of the money. */
  participationCap?: number
  expiresOn?: string
  notes?: string
}

const participations = {
  non_participating: { label: 'None' },
  full: { label: 'Full' },
  capped: { label: 'Up to a cap' },
}

export const offers = defineRegister({
  id: 'offer',
  noun: 'term sheet',
  icon: FileSignature,
  hint: 'Enter each offer, then compare them clause by clause.',
  records: roundEntries<OfferTerms>('term_sheet'),
  removal: 'Its clauses are no longer shown.',
  fields: [
    { key: 'firm', label: 'Firm', required: true },
    { key: 'partner', label: 'Partner' },
    { key: 'preMoney', label: 'Pre-money valuation', kind: 'decimal', required: true },
    { key: 'amount', label: 'Check size', kind: 'decimal', required: true },
    { key: 'poolPercent', label: 'New option pool, %', kind: 'decimal' },
    { key: 'preference', label: 'Liquidation preference, times', kind: 'decimal', initial: '1' },
    {
      key: 'participation',
      label: 'Participation',
      kind: 'choice',
      choices: choicesOf(participations),
      initial: 'non_participating',
    },
    {
      key: 'participationCap',
      label: 'Cap, times the money',
      kind: 'decimal',
      when: ({ participation }) => participation === 'capped',
    },
    { key: 'expiresOn', label: 'Expires', kind: 'day' },
    { key: 'notes', label: 'Notes', kind: 'long', list: false },
  ],
})

export interface TermSheetClause {
  id: string
  /** The offer that it belongs to. */
  offerId: string
  category: string
  /** By which clauses of different offers are matched. */
  clause: string
  value: string
  rating: string
  note?: string
}

export const clauses = defineRegister({
  id: 'clause',
  noun: 'clause',
  icon: ListChecks,
  hint: 'What the term sheet says on each point.',
  records: roundEntries<TermSheetClause>('term_clause'),
  fields: [
    { key: 'clause', label: 'Clause', required: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      required: true,
      choices: TERM_SHEET_CLAUSE_GROUPS.map((value) => ({ value, label: value })),
      initial: 'Economics',
      isKept: true,
    },
    { key: 'value', label: 'What it says', required: true },
    {
      key: 'rating',
      label: 'How it treats you',
      kind: 'choice',
      required: true,
      choices: choicesOf(TERM_SHEET_RATINGS),
      initial: 'standard',
    },
    { key: 'note', label: 'Note', isWide: true },
  ],
})

/** What its shares are promised in a sale. */
export const rightsOf = (offer: OfferTerms): RoundRights => ({
  liquidation_preference: offer.preference ?? 1,
  participation_type: offer.participation ?? 'non_participating',
  participation_cap: offer.participation === 'capped' ? (offer.participationCap ?? null) : null,
})
