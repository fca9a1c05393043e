/*
 * Describes the terms under negotiation: the shape of a term, the looks of its statuses, the
 * register that lists and edits terms, and a ready list of usual ones. The status choices of the
 * form are derived from termStatuses, while those for importance are written out in the register
 * itself. The usual terms are partial records that carry a name, a priority, the founders'
 * position and the market standard.
 */
import {
  CircleDashed,
  Handshake,
  type LucideIcon,
  MessagesSquare,
  OctagonAlert,
  Scale,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/** One term of the round's term sheet, as the negotiation stands. */
export interface TermSheetTerm {
  id: string
  term: string
  status: string
  /**
   * One of 'critical', 'important' or 'minor', the values that the form offers. The type is a
   * plain string, so a new value has to be added to the choices by hand.
   */
  priority: string
  /**
   * Speaks of currentPosition, not of either side's wish. It is a flag set by hand and isn't
   * worked out from the positions, so it can lag behind when the position changes.
   */
  founderFriendly: boolean
  /** What is on the table now. */
  currentPosition: string
  founderPosition: string
  investorPosition: string
  notes?: string
  marketStandard?: string
}

/**
 * Stored terms hold the key and not the label: a term shown as “Stuck” has the status 'blocked'.
 * Code that filters by status must compare with the keys.
 */
export const termStatuses = looksOf<string, { icon: LucideIcon }>({
  open: { label: 'Open', hue: 'muted', icon: CircleDashed },
  negotiating: { label: 'Negotiating', hue: 'amber', icon: MessagesSquare },
  agreed: { label: 'Agreed', hue: 'emerald', icon: Handshake },
  blocked: { label: 'Stuck', hue: 'rose', icon: OctagonAlert },
})

/**
 * Only the term and the founders' position are required, and every entry of usualTerms brings
 * both. Those entries name neither a status nor an investor position.
 */
export const terms = defineRegister({
  id: 'term',
  noun: 'term',
  icon: Scale,
  hint: 'What you ask for, what they ask for, and where you stand.',
  records: roundEntries<TermSheetTerm>('term'),
  fields: [
    { key: 'term', label: 'Term', required: true },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(termStatuses),
      initial: 'open',
    },
    {
      key: 'priority',
      label: 'Importance',
      kind: 'choice',
      choices: [
        { value: 'critical', label: 'Critical' },
        { value: 'important', label: 'Important' },
        { value: 'minor', label: 'Minor' },
      ],
      initial: 'important',
    },
    { key: 'marketStandard', label: 'Market standard' },
    { key: 'founderPosition', label: 'Your position', required: true, isWide: true },
    { key: 'investorPosition', label: 'Their position', isWide: true },
    { key: 'currentPosition', label: 'On the table now', isWide: true },
    { key: 'founderFriendly', label: 'What is on the table favours you', kind: 'flag' },
    { key: 'notes', label: 'Notes', kind: 'long' },
  ],
})

/** The terms that nearly every priced round settles, with what is usual. */
export const usualTerms: readonly Partial<TermSheetTerm>[] = [
  {
    term: 'Liquidation preference',
    priority: 'critical',
    founderPosition: '1x, non-participating',
    marketStandard: '1x, non-participating',
  },
  {
    term: 'Anti-dilution',
    priority: 'critical',
    founderPosition: 'Broad-based weighted average',
    marketStandard: 'Broad-based weighted average',
  },
  {
    term: 'Board',
    priority: 'critical',
    founderPosition: 'Two founders, one investor',
    marketStandard: 'Two founders, one investor, one independent',
  },
  {
    term: 'Option pool',
    priority: 'important',
    founderPosition: 'Only what the next 18 months of hiring need',
    marketStandard: '10 % after the round',
  },
  {
    term: 'Founder vesting',
    priority: 'important',
    founderPosition: 'Credit for the time already served',
    marketStandard: 'Four years with credit',
  },
  {
    term: 'Protective provisions',
    priority: 'important',
    founderPosition: 'The usual list and no more',
    marketStandard: 'New shares, sale of the company, changes of its articles',
  },
  {
    term: 'Pro-rata rights',
    priority: 'minor',
    founderPosition: 'For investors above a smallest check',
    marketStandard: 'For major investors',
  },
  {
    term: 'Exclusivity',
    priority: 'minor',
    founderPosition: '30 days',
    marketStandard: '30 to 45 days',
  },
]
