/*
 * Makes up a small board for the sample round, keyed by the same entry kinds that `records.tsx`
 * reads. The rows refer to each other by ids counted from 1, so their order matters: moving a
 * member or a meeting changes who voted and where.
 */
import { addDays, localToday } from '#lib/day.ts'

const today = localToday()
/**
 * Days count from the day the module loads, so the scheduled meeting is 18 days ahead of it.
 */
const day = (days: number) => addDays(today, days)

const members = [
  ['Amira Sample', 'Chief Executive', 'founder', true, null, 'Strategy'],
  ['Bruno Sample', 'Chief Technology Officer', 'founder', false, null, 'Technology'],
  ['Noor Sample', 'Seed investor', 'investor', false, 'Example Angels', 'Audit'],
  ['Edda Sample', 'Independent director', 'independent', false, null, 'Audit'],
  ['Fritz Sample', 'Observer', 'observer', false, 'Sample Hill Family Office', null],
].map(([name, role, type, isChair, firm, committee], i) => ({
  id: `board-member-${i + 1}`,
  name,
  role,
  type,
  isChair,
  firm,
  email: `${String(name).split(' ')[0]?.toLowerCase()}@example.com`,
  phone: null,
  joinedDate: day(-700 + i * 90),
  committee: committee ? [committee] : [],
}))

/**
 * Has to spell the ids just as `members` does.
 */
const everyone = members.map((_, i) => `board-member-${i + 1}`)

const meetings = [
  ['Quarterly Board Meeting', 18, 'regular', 'scheduled', everyone],
  ['Series A Authorization Meeting', -40, 'special', 'completed', everyone],
  ['Inaugural Board Meeting', -400, 'annual', 'completed', everyone.slice(0, 3)],
].map(([title, days, type, status, attendees], i) => ({
  id: `board-meeting-${i + 1}`,
  title,
  date: day(Number(days)),
  time: '10:00',
  location: 'Office and video',
  type,
  status,
  attendees,
  minutesApproved: status === 'completed',
}))

/**
 * Gives the votes to members by position: the fourth, 'abstain', belongs to `board-member-4`, the
 * independent director. The observer comes fifth and gets none.
 */
const votes = (...given: string[]) =>
  given.map((vote, i) => ({ memberId: `board-member-${i + 1}`, vote }))

/**
 * The fourth item is the number of the meeting, counted from 1, hence the `- 1` below: 3 is
 * `meetings[2]`, held 400 days ago. Number 1 is still to come, so its resolution is pending and
 * has no date.
 */
const resolutions = [
  ['001', 'Appointment of the chair', 'governance', 3, votes('for', 'for', 'for')],
  ['002', 'Authorisation of the round', 'financial', 2, votes('for', 'for', 'for', 'abstain')],
  ['003', 'Option pool of the round', 'financial', 1, []],
].map(([number, title, category, meeting, given]) => ({
  number: `BR-${today.slice(0, 4)}-${number}`,
  title,
  category,
  status: meeting === 1 ? 'pending' : 'passed',
  votes: given,
  description: '',
  meetingId: `board-meeting-${meeting}`,
  effectiveDate: meeting === 1 ? null : meetings[Number(meeting) - 1]?.date,
}))

const documents = [
  ['Figures of the quarter', 'financial', 12, true],
  ['Hiring plan', 'operational', 4, false],
  ['Terms of the round', 'legal', 9, true],
].map(([title, category, pages, confidential]) => ({
  title,
  category,
  pages,
  confidential,
  uploadedBy: 'Finance',
  meetingId: null,
  link: null,
}))

export default {
  board_member: members,
  board_meeting: meetings,
  board_resolution: resolutions,
  board_document: documents,
}
