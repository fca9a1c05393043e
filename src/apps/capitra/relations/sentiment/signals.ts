/*
 * Defines the register of buying signals and the rules that weigh them. People enter signals
 * through the register's fields; signalsInLog finds more in an investor's log, in a shape that can
 * be mixed with those entries. likelihoodOf then takes the kinds of both, with the stage, and
 * gives one of the four likelihoods.
 */
import {
  Clock,
  FileSearch,
  Gavel,
  type LucideIcon,
  MessageCircleQuestion,
  Radar,
  Reply,
  Timer,
  UserRoundCheck,
  UserRoundSearch,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'
import { stageIndex } from '#lib/fundraising/records.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * Serves both the badges and, through choicesOf, the choices of the form, so a kind added here can
 * be picked there at once.
 */
export const SIGNAL_KINDS = looksOf<SignalKind, { icon: LucideIcon }>({
  response_time: { label: 'Response Speed', hue: 'blue', icon: Timer },
  meeting_duration: { label: 'Meeting Duration', hue: 'purple', icon: Clock },
  question_depth: { label: 'Question Depth', hue: 'amber', icon: MessageCircleQuestion },
  doc_access: { label: 'Data Room Activity', hue: 'emerald', icon: FileSearch },
  follow_up: { label: 'Follow-Up Initiative', hue: 'cyan', icon: Reply },
  internal_champion: { label: 'Internal Champion', hue: 'rose', icon: UserRoundCheck },
  legal_engagement: { label: 'Legal Engagement', hue: 'green', icon: Gavel },
  reference_check: { label: 'Reference Checks', hue: 'orange', icon: UserRoundSearch },
})
export type SignalKind =
  | 'response_time'
  | 'meeting_duration'
  | 'question_depth'
  | 'doc_access'
  | 'follow_up'
  | 'internal_champion'
  | 'legal_engagement'
  | 'reference_check'

export const CLOSE_LIKELIHOOD = looksOf<CloseLikelihood>({
  very_likely: { label: 'Very Likely', hue: 'emerald' },
  likely: { label: 'Likely', hue: 'blue' },
  uncertain: { label: 'Uncertain', hue: 'amber' },
  unlikely: { label: 'Unlikely', hue: 'rose' },
})
export type CloseLikelihood = 'very_likely' | 'likely' | 'uncertain' | 'unlikely'

/** What somebody noticed that speaks for an investment. */
export interface BuyingSignal {
  id: string
  investorId: string
  kind: string
  date: Day
  note?: string
}

export const signals = defineRegister({
  id: 'signal',
  noun: 'signal',
  icon: Radar,
  hint: 'Note what tells you that somebody is serious.',
  records: roundEntries<BuyingSignal>('signal'),
  fields: [
    { key: 'investorId', label: 'Investor', kind: 'choice', required: true },
    {
      key: 'kind',
      label: 'What it is',
      kind: 'choice',
      required: true,
      choices: choicesOf(SIGNAL_KINDS),
      initial: 'question_depth',
    },
    { key: 'date', label: 'Day', kind: 'day', required: true },
    { key: 'note', label: 'What you noticed', isWide: true },
  ],
})

/**
 * Leaves out investorId, since signalsInLog is given the log of one investor and its caller knows
 * whose it is.
 */
type Noticed = Pick<BuyingSignal, 'id' | 'kind' | 'date' | 'note'>

/**
 * In milliseconds, to match the difference of two Date.parse results.
 */
const dayLength = 86_400_000

/** What the log says by itself: a quick answer, a long meeting, a document that was opened. */
export function signalsInLog(activities: readonly FundraiseActivity[]): Noticed[] {
  return activities.flatMap(({ id, type, date, title, details }): Noticed[] => {
    // A meeting without a noted length counts as 0 minutes and so doesn't become a long one.
    const minutes = details?.minutes ?? 0
    if (type === 'document_viewed') return [{ id, kind: 'doc_access', date, note: title }]
    if (['meeting', 'video_call', 'coffee'].includes(type) && minutes >= 60)
      return [{ id, kind: 'meeting_duration', date, note: `${title}: ${minutes} minutes` }]
    if (type !== 'email_received') return []
    // Looks for a letter sent on the same day or the day before. Sent on the 3rd and answered on
    // the 4th is a quick answer; answered on the 5th it counts as their own initiative.
    const asked = activities.some(
      (one) =>
        one.type === 'email_sent' &&
        one.date <= date &&
        Date.parse(date) - Date.parse(one.date) <= dayLength,
    )
    return [{ id, kind: asked ? 'response_time' : 'follow_up', date, note: title }]
  })
}

/** How likely a commitment is: by how far they have come, and by how many kinds of signals there are. */
export function likelihoodOf(stage: string, noticed: readonly { kind: string }[]): CloseLikelihood {
  // Counts kinds and not signals: five opened documents weigh as much as one.
  const kinds = new Set(noticed.map(({ kind }) => kind)).size
  // With a stage index of 3 and three kinds this gives 27 + 30 = 57, which is likely. The same
  // three kinds at index 0 give 30, which is uncertain.
  const points = stageIndex(stage) * 9 + kinds * 10
  if (points >= 75) return 'very_likely'
  if (points >= 50) return 'likely'
  return points >= 25 ? 'uncertain' : 'unlikely'
}
