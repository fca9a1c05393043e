/*
 * Keeps named sets of round terms in a register of records of the kind 'term_set', and turns one
 * of them into a ScenarioRound. The register names the fields that a reader fills in, with a blank
 * pool counted as 0. asRound takes a kept set or one that has no id yet.
 */
import { Scale } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import { roundEntries } from '../../records/entries.ts'

/** Terms of a round under a name, to set them beside others. */
export interface TermSet {
  id: string
  name: string
  raiseAmount: number
  preMoneyValuation: number
  optionPoolExpansion: number
  poolTiming: string
}

export const termSets = defineRegister({
  id: 'term-set',
  noun: 'set of terms',
  plural: 'sets of terms',
  icon: Scale,
  hint: 'Terms that you keep stand here side by side.',
  records: roundEntries<TermSet>('term_set'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'raiseAmount', label: 'New money', kind: 'decimal', required: true },
    { key: 'preMoneyValuation', label: 'Pre-money valuation', kind: 'decimal', required: true },
    { key: 'optionPoolExpansion', label: 'New option pool, % after', kind: 'decimal', blank: 0 },
  ],
})

/**
 * Terms without an id go under 'tried', so two such sets in one list would share it. The pool
 * timing is passed on only when it is exactly 'pre_money'; with another text, such as
 * 'post_money', the spread adds nothing and the key stays out.
 */
export const asRound = (terms: Omit<TermSet, 'id'> & { id?: string }): ScenarioRound => ({
  id: terms.id ?? 'tried',
  name: terms.name,
  raiseAmount: terms.raiseAmount,
  preMoneyValuation: terms.preMoneyValuation,
  optionPoolExpansion: terms.optionPoolExpansion,
  ...(terms.poolTiming === 'pre_money' && { poolTiming: 'pre_money' as const }),
})
