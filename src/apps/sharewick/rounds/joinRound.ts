/*
 * Works out the request by which a SAFE or note joins a round that has closed already. The
 * proposal is made from the records before the round, so the shares follow from its own terms, and
 * only what is still outstanding today is listed.
 */
import { localToday } from '#lib/day.ts'
import { isOutstanding } from '#lib/equity/conversion.ts'
import type { FundingRound } from '../records/rounds.ts'
import { type ClosingForm, closingForm, proposeClosing, requestOf } from './closingProposal.ts'
import type { ClosingRecords } from './closingRecords.ts'

/** What has converted with the round takes part in working out the shares, and is not asked about again. */
export function joiningLines(
  round: FundingRound,
  { capital, before }: Pick<ClosingRecords, 'capital' | 'before'>,
  entered: ClosingForm['safes'],
) {
  // Taken from the records as they stand, because in the earlier ones whatever converted with this
  // round is set back to outstanding.
  const waiting = new Set(capital.safes.filter(isOutstanding).map(({ id }) => id))
  const form = {
    ...closingForm(round, before),
    safes: entered,
    investors: [],
    needsApproval: false,
  }
  const proposal = proposeClosing(form, round, before, localToday())
  return { form, ...proposal, lines: proposal.lines.filter(({ safe }) => waiting.has(safe.id)) }
}

export function joinRequest(
  round: FundingRound,
  records: Pick<ClosingRecords, 'capital' | 'before'>,
  entered: ClosingForm['safes'],
) {
  const { form, ...proposal } = joiningLines(round, records, entered)
  // No new shares are sold to anybody who joins late.
  return requestOf(form, { ...proposal, shares: '0' }, round)
}
