/*
 * Defines the register of other companies' deals that `InvestorIntelligence` lists in its last
 * tab. The looks in `relevances` serve twice, as the choices in the form and as the badges in that
 * list.
 */
import { Lightbulb } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'

export const relevances = looksOf({
  direct: { label: 'Direct', hue: 'red' },
  adjacent: { label: 'Adjacent', hue: 'amber' },
  tangential: { label: 'Tangential', hue: 'blue' },
})

/** A deal of another company that says something about this one. */
export interface ComparableDeal {
  id: string
  company: string
  /**
   * Holds a key of `relevances`, though the type allows any string.
   */
  relevance: string
  round?: string
  /**
   * Free text, like the date, so neither can be summed or sorted by value.
   */
  amount?: string
  date?: string
  leadInvestor?: string
  insight?: string
}

/**
 * Each field key names a property of `ComparableDeal`. Only the company must be filled in; the
 * relevance starts as `direct`, which has to remain a key of `relevances`.
 */
export const comparableDeals = defineRegister({
  id: 'comparable-deal',
  noun: 'deal',
  icon: Lightbulb,
  hint: 'Deals of companies like yours, with what each tells you.',
  records: companyEntries<ComparableDeal>('comparable_deal'),
  fields: [
    { key: 'company', label: 'Company', required: true },
    {
      key: 'relevance',
      label: 'How close',
      kind: 'choice',
      choices: choicesOf(relevances),
      initial: 'direct',
    },
    { key: 'round', label: 'Round' },
    { key: 'amount', label: 'Amount' },
    { key: 'date', label: 'When' },
    { key: 'leadInvestor', label: 'Lead investor' },
    { key: 'insight', label: 'What it tells you', kind: 'long' },
  ],
})
