/*
 * Plays through how logged commitments and wires move an investor's amounts and stage, and how
 * corrections move them back. openRound keeps a row and a log in memory and hands them to
 * recordMoney and correctMoney; the amounts are worked out again from both whenever they are
 * looked at. The two tables at the end check withStage and the committed amount that toInvestor
 * gives.
 */
import { expect, it } from 'vitest'
import { loggedMoney } from '#lib/fundraising/loggedMoney.ts'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { columnsOf, newActivity, newInvestor, toActivity, toInvestor } from '../records/rows.ts'
import { correctMoney, recordMoney, withStage } from './recordedMoney.ts'

/** Logs one thing after the other, and can correct each. */
function openRound(first: object) {
  let row = newInvestor('w', 'r', { name: 'Mara', ...first })
  let log: ReturnType<typeof newActivity>[] = []
  // Made anew at each call, since both the row and the log change between calls.
  const investor = () => toInvestor(row, loggedMoney(log))
  const take = (changed: Partial<FundraiseInvestor>) => {
    row = { ...row, ...columnsOf(changed) }
  }
  const figures = () => {
    const { committedAmount, wiredAmount, stage } = investor()
    return [committedAmount, wiredAmount, stage]
  }
  return {
    log(type: string, amount?: number) {
      // Asked before the entry joins the log, because recordMoney adds the amount itself.
      // Afterwards a wire of 50 would count twice.
      const { changed, details } = recordMoney(type, investor(), amount)
      take(changed)
      const entry = newActivity('w', 'r', { type, amount, details })
      // The newest goes first, the order that correctMoney expects.
      log = [entry, ...log]
      return {
        figures: figures(),
        correct(to?: number) {
          // The stage is worked out while the log still holds the old amount: correctMoney
          // compares the present stage with the present money and puts the new amount in by
          // itself.
          take(correctMoney(toActivity(entry), investor(), log.map(toActivity), to))
          // Without an amount the entry leaves the log, otherwise it stays in its place with the
          // new one.
          log = log.flatMap((one) => {
            if (one.id !== entry.id) return one
            return to === undefined ? [] : { ...one, amount: to }
          })
          return figures()
        },
      }
    },
  }
}

it('brings back what a mistaken commitment or wire had changed', () => {
  const round = openRound({ stage: 'term_sheet' })
  const promise = round.log('commitment', 100)
  expect(promise.figures).toEqual([100, undefined, 'committed'])
  const half = round.log('wire_received', 50.1)
  const rest = round.log('wire_received', 500)
  // More arrived than the 100 promised, so the committed amount rises to the 550.1 that are there.
  expect(rest.figures).toEqual([550.1, 550.1, 'wired'])
  // 50.1 and 49.9 make exactly the 100 promised, which still counts as wired.
  expect(rest.correct(49.9)).toEqual([100, 100, 'wired'])
  expect(half.correct()).toEqual([100, 49.9, 'committed'])
  const larger = round.log('commitment', 200)
  // The later one stands.
  expect(promise.correct(120)).toEqual([200, 49.9, 'committed'])
  // With the 200 gone, the earlier promise counts again, at the 120 to which it was corrected
  // meanwhile.
  expect(larger.correct()).toEqual([120, 49.9, 'committed'])
})

it('adds what was logged to what was entered, and gives that back', () => {
  const round = openRound({ stage: 'wired', committedAmount: 300, wiredAmount: 300 })
  const wire = round.log('wire_received', 50)
  expect(wire.figures).toEqual([350, 350, 'wired'])
  const more = round.log('commitment', 500)
  expect(more.figures).toEqual([500, 350, 'committed'])
  expect(wire.correct()).toEqual([500, 300, 'committed'])
  // The entered wires of 300 still stand, so the stage follows from the money, 300 of 300, and not
  // from the former stage kept with the entry.
  expect(more.correct()).toEqual([300, 300, 'wired'])
})

it('waits for the rest from whoever promises more than has arrived', () => {
  const round = openRound({ stage: 'term_sheet' })
  round.log('commitment', 100)
  expect(round.log('wire_received', 100).figures).toEqual([100, 100, 'wired'])
  const more = round.log('commitment', 250)
  expect(more.figures).toEqual([250, 100, 'committed'])
  expect(more.correct(100)).toEqual([100, 100, 'wired'])
  expect(more.correct()).toEqual([100, 100, 'wired'])
})

// The investor starts with 100 committed and 100 wired. Taking the typed wires away leaves 0, and
// a wired investor then falls back to committed. Undefined means that the stage isn't touched, and
// a stage given along with the amount wins.
it.each([
  ['wired', { typedCommitment: 250 }, 'committed'],
  ['wired', { typedWires: undefined }, 'committed'],
  ['wired', { name: 'Mara' }, undefined],
  ['committed', { typedCommitment: 90 }, 'wired'],
  ['committed', { typedWires: 50 }, undefined],
  ['first_meeting', { typedCommitment: 100 }, 'wired'],
  ['first_meeting', { typedCommitment: 100, stage: 'term_sheet' }, 'term_sheet'],
])('from %s, a correction to %o leads to %s', (stage, changed, next) => {
  const investor = toInvestor(
    newInvestor('w', 'r', { stage, committedAmount: 100, wiredAmount: 100 }),
  )
  expect(withStage(investor, changed).stage).toBe(next)
})

// The larger of promise and arrived money counts. Once somebody has passed, only what arrived
// does.
it.each([
  [{ committedAmount: 100, wiredAmount: 40 }, 100],
  [{ committedAmount: 100, wiredAmount: 140 }, 140],
  [{ committedAmount: 100, wiredAmount: 40, passedOn: '2027-01-02' }, 40],
  [{ committedAmount: 100, passedOn: '2027-01-02' }, undefined],
])('counts of %o as committed: %s', (amounts, counted) => {
  expect(toInvestor(newInvestor('w', 'r', amounts)).committedAmount).toBe(counted)
})
