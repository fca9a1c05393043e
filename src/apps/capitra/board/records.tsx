/*
 * Defines the four kinds of board entries, each with its row type, its store and the register that
 * lists and edits it. Members and meetings have fixed registers. Those that offer other rows as
 * choices are made by functions: `meetingsOf` takes the members, `boardDocuments` the meetings,
 * `boardResolutions` both. Entries refer to each other by id alone, so a reader has to expect an
 * id whose row is gone.
 */
import { FileText, Gavel, Users, UsersRound } from 'lucide-react'
import { defineRegister, type FieldChoice } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import type { Day } from '#lib/day.ts'
import { severalField } from '../parts/listFields.tsx'
import { hues, type Look } from '../parts/styles.ts'
import { companyEntries } from '../records/entries.ts'
import { type ResolutionVote, VotesInput } from './votes.tsx'

// The board belongs to the company, and stays while its rounds come and go.

export interface BoardMember {
  id: string
  name: string
  role: string
  /**
   * A key of `boardMemberTypes`. 'observer' has a consequence: `VotesInput` offers such a member
   * no vote.
   */
  type: string
  isChair: boolean
  firm: string | null
  email: string
  phone: string | null
  joinedDate: Day | null
  committee: string[]
}

/**
 * Serves the card's badge and the form's choices alike. The keys are what is stored, so a renamed
 * key would leave older members without a badge; a label can change freely.
 */
export const boardMemberTypes: Record<string, Look> = {
  founder: { label: 'Founder', ...hues.emerald },
  investor: { label: 'Investor', ...hues.blue },
  independent: { label: 'Independent', ...hues.violet },
  observer: { label: 'Observer', ...hues.amber },
}

/**
 * Turns `{ founder: { label: 'Founder' } }` into `{ value: 'founder', label: 'Founder' }`, in the
 * order of the table.
 */
const asChoices = (looks: Record<string, { label: string }>): FieldChoice[] =>
  Object.entries(looks).map(([value, { label }]) => ({ value, label }))

export const boardMembers = defineRegister<BoardMember>({
  id: 'board-member',
  noun: 'board member',
  icon: UsersRound,
  hint: 'Who decides about the company, and who listens.',
  records: companyEntries<BoardMember>('board_member'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'role', label: 'Seat or title' },
    {
      key: 'type',
      label: 'Type',
      kind: 'choice',
      choices: asChoices(boardMemberTypes),
      initial: 'founder',
    },
    { key: 'isChair', label: 'Chairs the board', kind: 'flag' },
    { key: 'firm', label: 'Firm' },
    { key: 'email', label: 'E-mail', kind: 'email' },
    { key: 'phone', label: 'Phone' },
    { key: 'joinedDate', label: 'Joined', kind: 'day' },
    { key: 'committee', label: 'Committees', kind: 'tags' },
  ],
})

export interface BoardMeeting {
  id: string
  title: string
  date: Day
  time: string | null
  location: string | null
  type: string
  /**
   * A key of `meetingStatuses`; the form doesn't ask for it, and a new meeting starts as
   * 'scheduled'.
   */
  status: string
  /** As lines, from before its items had places, presenters and minutes. */
  agenda?: string
  minutesApproved: boolean
  /** Ids of members. */
  attendees?: string[]
  absentees?: string[]
}

/**
 * Each status names its command in `verb` and the statuses it can follow in `from`. A draft can be
 * scheduled or cancelled, a scheduled meeting completed or cancelled, and a cancelled one
 * scheduled again. No entry has 'completed' in its `from`, so that is where a meeting ends, and
 * 'draft' has no `from`, so nothing leads back to it.
 */
export const meetingStatuses = {
  draft: { label: 'Draft', tone: 'neutral' },
  scheduled: {
    label: 'Scheduled',
    tone: 'primary',
    verb: 'Schedule',
    from: ['draft', 'cancelled'],
  },
  completed: { label: 'Completed', tone: 'success', verb: 'Complete', from: ['scheduled'] },
  cancelled: {
    label: 'Cancelled',
    tone: 'destructive',
    verb: 'Cancel',
    from: ['draft', 'scheduled'],
  },
} as const

/**
 * The base without attendance, which `meetingsOf` adds. Its statuses are the same in both, so a
 * status can be looked up here.
 */
export const boardMeetings = defineRegister<BoardMeeting>({
  id: 'board-meeting',
  noun: 'board meeting',
  icon: Users,
  hint: 'Regular and special meetings, each with its agenda.',
  records: companyEntries<BoardMeeting>('board_meeting'),
  fields: [
    { key: 'title', label: 'Title', required: true },
    { key: 'date', label: 'Day', kind: 'day', required: true },
    { key: 'time', label: 'Time', kind: 'time' },
    { key: 'location', label: 'Place or link' },
    {
      key: 'type',
      label: 'Kind',
      kind: 'choice',
      choices: ['regular', 'special', 'annual'].map((value) => ({
        value,
        label: value[0]?.toUpperCase() + value.slice(1),
      })),
      initial: 'regular',
    },
    {
      key: 'agenda',
      label: 'Agenda',
      kind: 'long',
      list: false,
      // Asked only of a meeting that already has such text, so an old agenda can still be changed
      // while others never see the field.
      when: ({ agenda }) => Boolean(agenda),
    },
    { key: 'minutesApproved', label: 'Minutes approved', kind: 'flag', form: 'change' },
    { key: 'status', label: 'Status', list: false, form: false, initial: 'scheduled' },
  ],
  statuses: { column: 'status', values: { ...meetingStatuses } as never },
})

/**
 * Stores the id and shows the name, so that a member who is renamed keeps every attendance.
 */
const idChoices = (rows: readonly { id: string; name: string }[]) =>
  rows.map(({ id, name }) => ({ value: id, label: name }))

/** With who came, once there are members. */
export const meetingsOf = (members: readonly BoardMember[]) => ({
  ...boardMeetings,
  fields:
    members.length === 0
      ? boardMeetings.fields
      : [
          ...boardMeetings.fields,
          severalField(idChoices(members), { key: 'attendees', label: 'Attendees' }),
          {
            ...severalField(idChoices(members), { key: 'absentees', label: 'Absent' }),
            form: 'change' as const,
          },
        ],
})

export interface BoardResolution {
  id: string
  number: string
  title: string
  description: string
  /**
   * The id of a meeting, or null for a resolution made outside of one.
   */
  meetingId: string | null
  /**
   * Starts as 'pending'. Both 'passed' and 'rejected' follow only from there, so neither can turn
   * into the other.
   */
  status: string
  /** Older ones have the count alone, in words. */
  votes?: ResolutionVote[] | string | null
  category: string
  effectiveDate: Day | null
}

const resolutionCategories = ['governance', 'financial', 'legal', 'operational'].map((value) => ({
  value,
  label: value[0]?.toUpperCase() + value.slice(1),
}))

/**
 * A function, as its choices are rows known only at run time. It reads `resolutionRecords`, which
 * is declared further down; that works because the body runs on a call, after the module has
 * loaded. Calling it at the top of this module, above that line, would throw.
 */
export const boardResolutions = (
  meetings: readonly BoardMeeting[],
  members: readonly BoardMember[],
) =>
  defineRegister<BoardResolution>({
    id: 'board-resolution',
    noun: 'resolution',
    icon: Gavel,
    hint: 'What the board decided, with the votes.',
    records: resolutionRecords,
    fields: [
      { key: 'title', label: 'Title', required: true },
      { key: 'number', label: 'Number', help: 'Such as BR-2027-001.' },
      {
        key: 'meetingId',
        label: 'Meeting',
        kind: 'choice',
        choices: meetings.map(({ id, title }) => ({ value: id, label: title })),
        lost: 'A deleted meeting',
      },
      {
        key: 'category',
        label: 'Category',
        kind: 'choice',
        choices: resolutionCategories,
        initial: 'governance',
      },
      {
        key: 'votes',
        label: 'Votes',
        kind: 'data',
        isWide: true,
        // The field brings the value and `onChange`; the members come from the call that built
        // this register. So the register has to be built anew when the members change.
        input: (props) => <VotesInput members={members} {...props} />,
      },
      { key: 'effectiveDate', label: 'In force from', kind: 'day' },
      { key: 'description', label: 'Text', kind: 'long', list: false },
      { key: 'status', label: 'Status', list: false, form: false, initial: 'pending' },
    ],
    statuses: {
      column: 'status',
      values: {
        pending: { label: 'Pending', tone: 'warning' },
        passed: { label: 'Passed', tone: 'success', verb: 'Passed', from: ['pending'] },
        rejected: { label: 'Not passed', tone: 'neutral', verb: 'Not passed', from: ['pending'] },
      },
    },
  })
/**
 * Made once, outside the function, so that every register built anew shares one store object.
 */
const resolutionRecords = companyEntries<BoardResolution>('board_resolution')

export interface BoardDocument {
  id: string
  title: string
  category: string
  meetingId: string | null
  uploadedBy: string
  confidential: boolean
  pages: number | null
  link: string | null
  /**
   * Not asked for in the form, so a row may lack it, as the samples do.
   */
  created_at?: string
}

const documentCategories = ['financial', 'strategic', 'operational', 'legal', 'governance'].map(
  (value) => ({ value, label: value[0]?.toUpperCase() + value.slice(1) }),
)

/** "Q1 2026 Board Meeting" is "Q1 2026" beside its documents. */
export const shortMeetingName = (title: string): string =>
  title.replace(' Board Meeting', '').replace(' Meeting', '')

/**
 * Kept outside `boardDocuments` for the same reason as `resolutionRecords`.
 */
const documentRecords = companyEntries<BoardDocument>('board_document')

/**
 * Shortens meeting names in its choices, unlike `boardResolutions`, which shows them in full. Only
 * the label is cut; what is stored is the meeting's id.
 */
export const boardDocuments = (meetings: readonly BoardMeeting[]) =>
  defineRegister<BoardDocument>({
    id: 'board-document',
    noun: 'board document',
    icon: FileText,
    hint: 'What the board reads before it meets, and where it lies.',
    records: documentRecords,
    fields: [
      {
        key: 'title',
        label: 'Document',
        required: true,
        // The mark stands in the title's cell, since the flag itself has `list: false` and gets no
        // column.
        cell: ({ title, confidential }) => (
          <span className="flex min-w-0 items-center gap-2">
            <span className="truncate font-medium">{title}</span>
            {confidential && <Badge tone="destructive">CONFIDENTIAL</Badge>}
          </span>
        ),
      },
      {
        key: 'category',
        label: 'Category',
        kind: 'choice',
        choices: documentCategories,
        initial: 'financial',
      },
      {
        key: 'meetingId',
        label: 'Meeting',
        kind: 'choice',
        choices: meetings.map(({ id, title }) => ({ value: id, label: shortMeetingName(title) })),
        lost: '—',
      },
      { key: 'uploadedBy', label: 'From' },
      { key: 'pages', label: 'Pages', kind: 'number' },
      {
        key: 'created_at',
        label: 'Added',
        kind: 'moment',
        form: false,
        // The check comes first because `writeDate` needs a moment, and a row may have none.
        cell: ({ created_at }) => created_at && writeDate(created_at),
      },
      { key: 'link', label: 'Where it lies', help: 'A link to the file.' },
      { key: 'confidential', label: 'Confidential', kind: 'flag', list: false },
    ],
  })
