/*
 * Turns the stored rows of a round, its investors and its activities into the values the screens
 * read. `useLoggedMoney` builds a lookup of the amounts logged per investor, and both `withSums`
 * and `useStateOf` take that lookup as `loggedOf`. `withSums` makes a round whose totals
 * `useStateOf` later passes on unchanged. In `useStateOf` the activities are worked through first,
 * because the latest contact found there is laid over each investor row before investors are
 * sorted into open ones and stages.
 */
import { useMemo } from 'react'
import { type LoggedMoney, loggedMoney } from '#lib/fundraising/loggedMoney.ts'
import {
  contactTypes,
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  type StageId,
} from '#lib/fundraising/records.ts'
import { exactSum, percentOfWhole } from '#lib/number.ts'
import type { FundraiseState } from './fundraise.ts'
import {
  type ActivityRow,
  type InvestorRow,
  type RoundRow,
  toActivity,
  toInvestor,
  toRound,
} from './rows.ts'

export type LoggedOf = (investorId: string) => LoggedMoney | undefined

/** What was logged of each investor's money. */
export function useLoggedMoney(activities: readonly ActivityRow[]): LoggedOf {
  return useMemo(() => {
    // Rows without a numeric amount are dropped before grouping, so an investor with no logged
    // amount has no entry and the lookup gives undefined. An amount of 0 is a number and stays in.
    const entries = activities.filter(({ amount }) => typeof amount === 'number')
    const byInvestor = groupBy(entries, ({ investor_id }) => investor_id)
    const logged = new Map([...byInvestor].map(([id, own]) => [id, loggedMoney(own)]))
    // The function keeps its identity until `activities` changes. `useStateOf` has it among its
    // memo dependencies, so a new function on every render would rebuild all investors each time.
    return (id) => logged.get(id)
  }, [activities])
}

/** A round with the sums of its investors. What was entered counts only where none of them has an amount. */
export function withSums(
  row: RoundRow,
  investors: readonly InvestorRow[],
  loggedOf: LoggedOf,
): FundraiseRound {
  const round = toRound(row)
  const own = investors.map((investor) => toInvestor(investor, loggedOf(investor.id)))
  // `flatMap` with an empty array leaves out investors whose amount is missing, so only real
  // numbers reach `exactSum`.
  const committed = exactSum(own.flatMap(({ committedAmount }) => committedAmount ?? []))
  const wired = exactSum(own.flatMap(({ wiredAmount }) => wiredAmount ?? []))
  // One investor with a committed or wired amount is enough to switch the entered figure off for
  // both totals. With sums of 0 and 0 and 250,000 entered, both totals become 250,000. With
  // 100,000 committed and nothing wired, `entered` is 0, so the totals are 100,000 and 0.
  const entered = committed + wired > 0 ? 0 : (row.raised_amount ?? 0)
  return { ...round, committedAmount: committed || entered, raisedAmount: wired || entered }
}

/** An investor with a contact that isn't stored yet: the database moves both days once it is. */
function withContact(
  row: InvestorRow,
  contact: ActivityRow | undefined,
  logged: LoggedMoney | undefined,
): FundraiseInvestor {
  const investor = toInvestor(row, logged)
  if (!contact) return investor
  const { lastContactDate: last, nextFollowUpDate: next } = investor
  // The days are compared as they stand, and a contact on the same day as the stored one is not
  // newer.
  const isNewer = !last || contact.date > last
  // A follow-up counts as done when it was due on or before the day of the contact and the contact
  // was recorded after the investor row was last changed. Due on the 10th with a contact on the
  // 12th, it is cleared; due on the 15th, it stays. The second condition keeps a follow-up that
  // was set after the contact had been recorded.
  const isDone = next && next <= contact.date && contact.created_at > row.updated_at
  if (!isNewer && !isDone) return investor
  return {
    ...investor,
    lastContactDate: isNewer ? contact.date : last,
    nextFollowUpDate: isDone ? undefined : next,
  }
}

/**
 * Items keep their order within a group, and groups stand in the order their keys first turn up.
 * Items with a missing or empty key are left out, such as activities that belong to no investor.
 */
function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string | undefined | null) {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (!key) continue
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

type Derived = Pick<
  FundraiseState,
  | 'investors'
  | 'openInvestors'
  | 'investorOf'
  | 'investorsByStage'
  | 'activities'
  | 'activitiesOf'
  | 'meetings'
  | 'totalCommitted'
  | 'totalWired'
  | 'progressPercent'
  | 'investorCount'
>

const meetingTypes = ['meeting', 'video_call', 'call', 'coffee']
/**
 * One shared array for every empty result, so that asking twice for an investor without activities
 * gives the same reference.
 */
const none: never[] = []

/** What the screens see of one round's rows. */
export function useStateOf(
  round: FundraiseRound,
  investorRows: readonly InvestorRow[],
  activityRows: readonly ActivityRow[],
  loggedOf: LoggedOf,
): Derived {
  const ofRound = useMemo(() => {
    // Meetings are taken from these rows whatever their status, while activities and contacts come
    // from the completed ones only.
    const rows = activityRows.filter(({ round_id }) => round_id === round.id)
    const completed = rows.filter(({ status }) => status === 'completed')
    const activities = completed.map(toActivity)
    // The newest stand first.
    const contacts = new Map<string, ActivityRow>()
    for (const row of completed) {
      const { investor_id: id, type } = row
      // Only the first matching row per investor is kept. As the rows run from newest to oldest,
      // dropping the `has` check would let an older contact overwrite the latest one.
      if (id && !contacts.has(id) && contactTypes.includes(type)) contacts.set(id, row)
    }
    const byInvestor = groupBy(activities, ({ investorId }) => investorId)
    return {
      contacts,
      activities,
      activitiesOf: (id: string) => byInvestor.get(id) ?? none,
      meetings: rows.filter(({ type }) => meetingTypes.includes(type)).map(toActivity),
    }
  }, [activityRows, round.id])

  const { contacts } = ofRound
  const people = useMemo(() => {
    const investors = investorRows
      .filter((row) => row.round_id === round.id && !row.deleted_at)
      .map((row) => withContact(row, contacts.get(row.id), loggedOf(row.id)))
    const openInvestors = investors.filter(({ passedOn }) => !passedOn)
    // Built from all investors that aren't deleted, so `investorOf` also finds those who have
    // passed, though they are missing from `openInvestors` and from the stages.
    const byId = new Map(investors.map((investor) => [investor.id, investor]))
    const byStage = groupBy(openInvestors, ({ stage }) => stage)
    return {
      investors,
      openInvestors,
      investorOf: (id: string | undefined) => (id ? byId.get(id) : undefined),
      investorsByStage: Object.fromEntries(
        fundraiseStages.map(({ id }) => [id, byStage.get(id) ?? none]),
      ) as unknown as Record<StageId, readonly FundraiseInvestor[]>,
    }
  }, [investorRows, round.id, contacts, loggedOf])

  // `contacts` only serves the step above and is no part of `Derived`, so it is taken out before
  // the rest is spread.
  const { contacts: _, ...happened } = ofRound
  // Totals are read from the round and not summed again here, so they are right only if the caller
  // passes a round that already holds its sums. Progress is cut off at 100, so a round at 130
  // percent of its target shows as 100.
  return {
    ...happened,
    ...people,
    totalCommitted: round.committedAmount,
    totalWired: round.raisedAmount,
    progressPercent: Math.min(100, percentOfWhole(round.committedAmount, round.targetAmount)),
    investorCount: people.investors.length,
  }
}
