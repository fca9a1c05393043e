/*
 * Keeps the prices at which the company may be sold one day and works out what each would bring.
 * The register checks that a timeline begins with a number of years, which returnsOf later needs
 * for the yearly return. byPrice gives the views one common order.
 */
import { DoorOpen } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { sum } from '#lib/number.ts'
import { roundEntries } from '../../records/entries.ts'
import { annualizedIrr, yearsIn } from '../annualizedIrr.ts'
import type { SoldCompany } from '../equity/roundEquity.ts'

/** A price that somebody may pay for the company one day. */
export interface ExitCase {
  id: string
  label: string
  exitValuation: number
  /** In percent. */
  probability?: number
  /** Begins with the number of years: "3-5 years". */
  timeline: string
}

export const exitCases = defineRegister({
  id: 'exit-case',
  noun: 'exit',
  icon: DoorOpen,
  hint: 'Enter what the company may be sold for one day, and see what everybody gets.',
  records: roundEntries<ExitCase>('exit_case'),
  fields: [
    { key: 'label', label: 'Name', required: true },
    { key: 'exitValuation', label: 'Price for the company', kind: 'decimal', required: true },
    { key: 'probability', label: 'Likelihood, %', kind: 'number' },
    {
      key: 'timeline',
      label: 'Years until then',
      required: true,
      initial: '5 years',
      // Undefined accepts the text; a string is the message that turns it down.
      check: (text) => (yearsIn(text) > 0 ? undefined : 'Begin with the number of years.'),
    },
  ],
})

/**
 * Sorts a copy, because sort works in place and the cases are read-only.
 */
export const byPrice = <Case extends ExitCase>(cases: readonly Case[]): Case[] =>
  [...cases].sort((a, b) => a.exitValuation - b.exitValuation)

interface Sold extends SoldCompany {
  /**
   * The name under which the round's investors appear among the payouts. It is compared letter by
   * letter, so another spelling gives proceeds of 0.
   */
  investors: string
  /**
   * Divides the proceeds, so it has to be above zero; useSoldRound gives no company unless the
   * target is.
   */
  invested: number
}

/** What an exit means for the round's investors and for the founders. */
export function returnsOf({ exitValuation, timeline }: ExitCase, sold: Sold) {
  const payouts = sold.payAt(exitValuation)?.payouts ?? []
  const paid = sum(payouts.filter(({ name }) => name === sold.investors).map((one) => one.payout))
  const founders = payouts.filter(({ type }) => type.toLowerCase() === 'founder')
  return {
    payouts,
    proceeds: paid,
    moic: paid / sold.invested,
    irr: annualizedIrr(sold.invested, paid, yearsIn(timeline)),
    founderValue: sum(founders.map(({ payout }) => payout)),
  }
}
