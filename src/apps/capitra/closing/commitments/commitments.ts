/*
 * Derives the commitments of a round from its investors, so that no second record of the amounts
 * has to be kept in step. `commitmentsOf` merges each investor's amounts with the terms in
 * `details`, fills missing days from the activity log and computes status, shares and ownership.
 * `wireStatusOf` then takes such a commitment and a day and says where its money is. The tables of
 * looks also define which statuses are known.
 */
import {
  Banknote,
  CircleCheck,
  CircleDashed,
  CircleMinus,
  FileSignature,
  Gavel,
  type LucideIcon,
  MessageCircle,
  OctagonAlert,
  PenLine,
  Split,
} from 'lucide-react'
import type { Day } from '#lib/day.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { looksOf } from '../../parts/looks.ts'

type Icon = { icon: LucideIcon }

/**
 * Also the list against which `statusOf` checks a stored paper status, so removing a key turns
 * commitments that use it into verbal ones.
 */
export const COMMITMENT_STATUSES = looksOf<CommitmentStatus, Icon>({
  verbal: { label: 'Verbal', hue: 'amber', icon: MessageCircle },
  term_sheet: { label: 'Term Sheet', hue: 'blue', icon: FileSignature },
  legal_review: { label: 'Legal Review', hue: 'purple', icon: Gavel },
  signed: { label: 'Signed', hue: 'emerald', icon: PenLine },
  wired: { label: 'Wired', hue: 'green', icon: Banknote },
  partial_wire: { label: 'Partial Wire', hue: 'teal', icon: Split },
})
export type CommitmentStatus =
  'verbal' | 'term_sheet' | 'legal_review' | 'signed' | 'wired' | 'partial_wire'

/**
 * Keyed by plain strings, as a condition's status is stored without a narrower type. The ledger
 * counts `pending` and `blocked` as open.
 */
export const CONDITION_STATUSES = looksOf<string, Icon>({
  met: { label: 'Met', hue: 'emerald', icon: CircleCheck },
  pending: { label: 'Pending', hue: 'amber', icon: CircleDashed },
  waived: { label: 'Waived', hue: 'blue', icon: CircleMinus },
  blocked: { label: 'Blocked', hue: 'rose', icon: OctagonAlert },
})

export interface ClosingCondition {
  id: string
  name: string
  status: string
  dueDate?: string
}

/** What is agreed with an investor beside the amounts. It stands with them (`details`). */
export interface CommitmentDetails {
  legalEntity?: string
  /** How far the paper is. The money says the rest by itself. */
  commitmentStatus?: string
  commitDate?: Day
  expectedWireDate?: Day
  wireDate?: Day
  wireRef?: string
  /** The bank has been told to send it. */
  wireInitiated?: boolean
  shareClass?: string
  pricePerShare?: number
  proRataRight?: boolean
  boardSeat?: boolean
  informationRights?: boolean
  sideLetterTerms?: string[]
  conditions?: ClosingCondition[]
  commitmentNotes?: string
}

/**
 * A derived view that is never saved as such. `status` is worked out from the money and the paper,
 * whereas the inherited `commitmentStatus` is only what was entered.
 */
export interface InvestorCommitment extends CommitmentDetails {
  id: string
  investor: FundraiseInvestor
  commitmentAmount: number
  wiredAmount: number
  /** As typed, for whoever corrects them. */
  typedCommitment?: number
  typedWires?: number
  status: CommitmentStatus
  shares?: number
  /** Of the company after the round, in percent. */
  ownershipPct?: number
}

/**
 * Money outranks paper: as soon as anything is wired, the paper is ignored. 1M of 2M is a partial
 * wire, and any wire with nothing committed counts as wired. Without money a missing or unknown
 * paper status becomes verbal.
 */
function statusOf(committed: number, wired: number, paper: string | undefined): CommitmentStatus {
  if (wired > 0) return wired >= committed ? 'wired' : 'partial_wire'
  return paper && paper in COMMITMENT_STATUSES ? (paper as CommitmentStatus) : 'verbal'
}

/** On which day each investor last did something of this kind, as logged. */
function daysOf(type: string, activities: readonly FundraiseActivity[]) {
  // The days are compared as text, which works because they are written year first. An investor
  // without an entry yet compares as the empty string, which any day exceeds.
  const days = new Map<string | undefined, Day>()
  for (const one of activities) {
    if (one.type === type && one.date > (days.get(one.investorId) ?? '')) {
      days.set(one.investorId, one.date)
    }
  }
  return days
}

/** Everyone with an amount, the largest first. `postMoney` is what the company is worth with the round's money. */
export function commitmentsOf(
  investors: readonly FundraiseInvestor[],
  postMoney: number | undefined,
  activities: readonly FundraiseActivity[] = [],
): InvestorCommitment[] {
  // Both maps are built once up front, so the log isn't searched again for every investor.
  const promised = daysOf('commitment', activities)
  const arrived = daysOf('wire_received', activities)
  // An amount of 0 counts like a missing one. The filter makes a new array, so the sort at the end
  // doesn't reorder the caller's investors.
  return investors
    .filter(({ committedAmount, wiredAmount }) => committedAmount || wiredAmount)
    .map((investor): InvestorCommitment => {
      // The cast checks nothing at run time; it only gives names to what is stored there.
      const details = (investor.details ?? {}) as CommitmentDetails
      const { committedAmount = 0, wiredAmount = 0 } = investor
      // The larger amount counts for shares and ownership, so someone who wired 600,000 on a
      // commitment of 500,000 is reckoned with 600,000.
      const amount = Math.max(committedAmount, wiredAmount)
      const { pricePerShare } = details
      // The details are spread first so that the fields below win over any stored under the same
      // name. A day that was typed comes before one from the log. Without a price or a valuation,
      // shares and ownership stay undefined instead of dividing by zero.
      return {
        ...details,
        commitDate: details.commitDate ?? promised.get(investor.id),
        wireDate: details.wireDate ?? arrived.get(investor.id),
        id: investor.id,
        investor,
        commitmentAmount: committedAmount,
        wiredAmount,
        typedCommitment: investor.typedCommitment,
        typedWires: investor.typedWires,
        status: statusOf(committedAmount, wiredAmount, details.commitmentStatus),
        shares: pricePerShare ? Math.round(amount / pricePerShare) : undefined,
        ownershipPct: postMoney ? (amount / postMoney) * 100 : undefined,
      }
    })
    .sort((a, b) => b.commitmentAmount - a.commitmentAmount)
}

export type WireStatus = 'received' | 'partial' | 'initiated' | 'overdue' | 'expected'

/** Where the money is. What is expected today isn't overdue. */
export function wireStatusOf(
  { commitmentAmount, wiredAmount, expectedWireDate, wireInitiated }: InvestorCommitment,
  today: Day,
): WireStatus {
  // The order of these checks matters. Money that has come in full is received, however late.
  // After that a past day outranks a part payment, so 2 of 5 is overdue once the day is over and
  // partial before. Without an expected day nothing is ever overdue.
  if (wiredAmount > 0 && wiredAmount >= commitmentAmount) return 'received'
  if (expectedWireDate && expectedWireDate < today) return 'overdue'
  if (wiredAmount > 0) return 'partial'
  return wireInitiated ? 'initiated' : 'expected'
}
