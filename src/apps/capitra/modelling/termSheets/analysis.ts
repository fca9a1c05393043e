/*
 * Sets up the register of analyzed clauses, along with the two tables that give a stance or a
 * category its label, hue and icon. The form takes its choices from those same tables through
 * choicesOf, so an entry added to a table can be picked without touching the fields.
 */
import {
  Banknote,
  CircleCheck,
  Cog,
  DoorOpen,
  Equal,
  FileSearch,
  Flag,
  Gavel,
  type LucideIcon,
  Shield,
  TriangleAlert,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * The keys are what a clause stores as its stance, and the labels are only shown. Renaming a key
 * leaves clauses saved under the old one without a match here.
 */
export const CLAUSE_STANCES = looksOf<string, { icon: LucideIcon }>({
  founder_friendly: { label: 'Founder Friendly', hue: 'emerald', icon: CircleCheck },
  market_standard: { label: 'Market Standard', hue: 'blue', icon: Equal },
  investor_friendly: { label: 'Investor Friendly', hue: 'amber', icon: TriangleAlert },
  red_flag: { label: 'Red Flag', hue: 'rose', icon: Flag },
})

export const CLAUSE_CATEGORIES = looksOf<string, { icon: LucideIcon }>({
  economics: { label: 'Economics', hue: 'emerald', icon: Banknote },
  governance: { label: 'Governance', hue: 'blue', icon: Gavel },
  protective: { label: 'Protective Provisions', hue: 'amber', icon: Shield },
  exit: { label: 'Exit & Liquidity', hue: 'purple', icon: DoorOpen },
  operational: { label: 'Operational', hue: 'cyan', icon: Cog },
})

/** A clause as it was read: its words, what they mean, and what to ask for. */
export interface AnalyzedClause {
  /**
   * Category and stance are plain strings, so the compiler doesn't check that they are keys of the
   * tables above. The three texts below are optional, as their fields aren't required.
   */
  id: string
  title: string
  category: string
  stance: string
  text?: string
  meaning?: string
  request?: string
}

/**
 * Both initial values have to be keys of their tables: 'economics' of CLAUSE_CATEGORIES,
 * 'market_standard' of CLAUSE_STANCES.
 */
export const analyzedClauses = defineRegister({
  id: 'analyzed-clause',
  noun: 'clause',
  icon: FileSearch,
  hint: 'Go through a term sheet clause by clause, and mark what you can’t sign.',
  records: roundEntries<AnalyzedClause>('analyzed_clause'),
  fields: [
    { key: 'title', label: 'Clause', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(CLAUSE_CATEGORIES),
      initial: 'economics',
      isKept: true,
    },
    {
      key: 'stance',
      label: 'Where it stands',
      kind: 'choice',
      choices: choicesOf(CLAUSE_STANCES),
      initial: 'market_standard',
    },
    { key: 'text', label: 'Its words', kind: 'long' },
    { key: 'meaning', label: 'What it means for you', kind: 'long' },
    { key: 'request', label: 'What to ask for', kind: 'long' },
  ],
})
