/*
 * Says what a precedent consists of, where its entries are kept and how they are listed and
 * edited. `precedents` is one kind within the practice's shared entries, and `precedentRegister`
 * ties those records to the fields of the form. The field keys are property names of
 * `LegalPrecedent`, so a renamed property has to change in both.
 */
import { Gavel } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { practiceAreas } from '#lib/legal/practice.ts'
import { entries } from '../records/entries.ts'

/** A decision that the practice goes by. */
export interface LegalPrecedent {
  id: string
  case_name: string
  citation: string
  court?: string
  year?: number
  /** "Federal", or the name of a state. */
  jurisdiction?: string
  /**
   * A key of `practiceAreas`, such as `contract`; the card looks up the label.
   */
  practice_area: string
  /** The holding. */
  summary?: string
  key_principles?: string[]
  /**
   * Left undefined where nobody rated it, which is not the same as 0.
   */
  relevance_score?: number
  /** How often the practice applied it. */
  applied_count?: number
  starred?: boolean
}

/**
 * `entries.ts` lists the samples under this same word.
 */
export const precedents = entries.of<LegalPrecedent>('precedent')

export const precedentRegister = defineRegister<LegalPrecedent>({
  id: 'precedent',
  noun: 'precedent',
  icon: Gavel,
  hint: 'Decisions that the practice goes by. Research answers from them.',
  records: precedents,
  fields: [
    { key: 'case_name', label: 'Case', required: true, isWide: true },
    { key: 'citation', label: 'Citation', required: true, help: 'Reporter, page and year' },
    { key: 'court', label: 'Court' },
    { key: 'year', label: 'Year', kind: 'number', isPlain: true },
    { key: 'jurisdiction', label: 'Jurisdiction', help: '“Federal”, or the state' },
    {
      key: 'practice_area',
      label: 'Practice area',
      kind: 'choice',
      required: true,
      initial: 'contract',
      choices: Object.entries(practiceAreas).map(([value, label]) => ({ value, label })),
    },
    {
      key: 'relevance_score',
      label: 'Relevance',
      kind: 'number',
      help: 'From 0 to 100',
      // 100 passes and 101 gets the message; an empty value becomes 0 or NaN, neither of which is
      // above 100.
      check: (value) => (Number(value) > 100 ? 'At most 100.' : undefined),
    },
    { key: 'summary', label: 'Holding', kind: 'long' },
    { key: 'key_principles', label: 'Principles', kind: 'tags', isWide: true },
    { key: 'applied_count', label: 'Applied', kind: 'number', help: 'How often, by the practice' },
    { key: 'starred', label: 'Bookmarked', kind: 'flag' },
  ],
})
