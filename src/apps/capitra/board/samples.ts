import { addDays, localToday } from '#lib/day.ts'

const today = localToday()
const day = (days: number) => addDays(today, days)

const members = [
  ['Amira Sample', 'Chief Executive', 'founder', true, null, 'Strategy'],
  ['Bruno Sample', 'Chief Technology Officer', 'founder', false, null, 'Technology'],
  ['Noor Sample', 'Seed investor', 'investor', false, 'Example Angels', 'Audit'],
  ['Edda Sample', 'Independent director', 'independent', false, null, 'Audit'],
  ['Fritz Sample', 'Observer', 'observer', false, 'Sample Hill Family Office', null],
].map(([name, role, type, isChair, firm, committee], i) => ({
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

const meetings = [
  [
    'Quarterly Board Meeting',
    18,
    'regular',
    'scheduled',
    'Opening\nFigures of the quarter\nThe round\nHiring plan\nAny other business',
  ],
  [
    'Series A Authorization Meeting',
    -40,
    'special',
    'completed',
    'Terms of the round\nVote on the round',
  ],
  [
    'Inaugural Board Meeting',
    -400,
    'annual',
    'completed',
    'Appointment of the chair\nBank accounts',
  ],
].map(([title, days, type, status, agenda], i) => ({
  id: `board-meeting-${i + 1}`,
  title,
  date: day(Number(days)),
  time: '10:00',
  location: 'Office and video',
  type,
  status,
  agenda,
  minutesApproved: status === 'completed',
}))

const resolutions = [
  ['001', 'Appointment of the chair', 'governance', 'passed', '3 for'],
  ['002', 'Authorisation of the round', 'financial', 'passed', '4 for, 1 abstained'],
  ['003', 'Option pool of the round', 'financial', 'pending', ''],
].map(([number, title, category, status, votes]) => ({
  number: `BR-${today.slice(0, 4)}-${number}`,
  title,
  category,
  status,
  votes,
  description: '',
  meetingId: null,
  effectiveDate: status === 'passed' ? day(-40) : null,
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
