/*
 * Makes up meeting notes for a list of investors without any randomness: the same investors in the
 * same order and the same `now` give the same notes. The stage picks the kind of meeting, the kind
 * picks the summary, and the warmth picks the objections. The position in the filtered list sets
 * the date and decides which tasks are done. The shapes of a note and of an action item, on which
 * the meeting screens build, are declared here too.
 */
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'

export interface ActionItem {
  id: string
  text: string
  done: boolean
}

export interface MeetingNote {
  id: string
  investorId: string
  investorName: string
  investorFirm?: string
  /** A moment in UTC. */
  date: string
  type: string
  summary: string
  keyTakeaways: string[]
  objections: string[]
  actionItems: ActionItem[]
  tags: string[]
  createdAt: string
}

const dayLength = 86_400_000
/**
 * Leads from the investor's stage to the kind of meeting.
 */
const types: Record<string, string> = {
  first_meeting: 'first_call',
  partner_meeting: 'partner_meeting',
  due_diligence: 'dd_session',
}
/**
 * Needs an entry for follow_up and for each kind that `types` can give, since the lookup below
 * takes its presence for granted.
 */
const summaries: Record<string, (name: string) => string> = {
  first_call: (name) =>
    `First call with ${name}: the platform, the size of the market and where we stand. They were most curious about the language technology.`,
  partner_meeting: () =>
    'The whole partnership was there. We went through what protects the technology and how we sell, and they asked much about competitors.',
  dd_session: () =>
    'Went through the financials, customer references and the architecture, with a look at the repository and how releases are made.',
  follow_up: () =>
    'Talked about the term sheet and the time that is left. We agree on the main terms.',
}
const objections: Record<string, string[]> = {
  cold: ['Valuation seems high for current ARR', 'Wants to see more enterprise traction'],
  warm: ['Needs board approval for check size'],
}
const dashed = (word: string) => word.replaceAll('_', '-')

type Met = Pick<FundraiseInvestor, 'id' | 'name' | 'firm' | 'stage' | 'warmth'> & { type?: string }

/** One note for every sample investor whom somebody has met, the newest first. */
export function generateSampleMeetingNotes(
  investors: readonly Met[],
  now = new Date(),
): MeetingNote[] {
  return investors
    .filter(({ stage }) => stage !== 'identified' && stage !== 'researched')
    .map(({ id, name, firm, stage, warmth, type: investorType }, k): MeetingNote => {
      // outreach_sent, term_sheet, committed and wired pass the filter, have no entry in the table
      // and so become follow_up.
      const type = types[stage] ?? 'follow_up'
      // The index counts after the filter, so the gaps stay even: 2 days ago for the first note, 5
      // for the second, 8 for the third. Dates that fall as the index grows put the newest first
      // without a sort.
      const date = new Date(now.getTime() - (3 * k + 2) * dayLength).toISOString()
      // The investor's id is part of the item's id, so the ids differ between notes as well as
      // within one.
      const action = (number: number, text: string, done: boolean) => ({
        id: `ai-${id}-${number}`,
        text,
        done,
      })
      // At index 0 the first and third tasks are done, at 1 neither, at 2 only the first and at 3
      // only the third; the second stays open throughout. A warmth without an entry gives an empty
      // list of objections.
      return {
        id: `note-${id}-1`,
        investorId: id,
        investorName: name,
        investorFirm: firm,
        date,
        type,
        summary: summaries[type]!(name),
        keyTakeaways: [
          'Strong interest in proprietary AI models',
          stage === 'due_diligence'
            ? 'Wants to speak with 2 customer references'
            : 'Impressed by 95% gross margin',
          'Timeline: decision within 2-3 weeks',
        ],
        objections: objections[warmth] ?? [],
        actionItems: [
          action(1, 'Send updated financial model', k % 2 === 0),
          action(2, 'Schedule follow-up for next week', false),
          action(3, 'Share customer case studies', k % 3 === 0),
        ],
        tags: [dashed(stage), warmth, ...(investorType ? [dashed(investorType)] : [])],
        createdAt: date,
      }
    })
}
