/*
 * Puts the board on one page: member cards, meetings, resolutions and documents. Members and
 * meetings are read once at the top, and the other registers are built from those rows, so that
 * forms can offer them as choices and rows can turn stored ids into names. Members are edited in a
 * dialog kept by the page itself, while the other three sections hand their registers to the
 * shared lists.
 */
import { Building2, CalendarDays, Mail, Phone } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { GlassCard } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { EmptyState, SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { capitalize } from '#lib/text.ts'
import { MeetingAgenda } from '../closing/board/MeetingAgenda.tsx'
import { EntryList } from '../parts/EntryList.tsx'
import { LookBadge } from '../parts/marks.tsx'
import { OpenEntries } from '../parts/OpenEntries.tsx'
import { RowHead } from '../parts/RowHead.tsx'
import { useEntryRows } from '../records/entries.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import {
  type BoardMeeting,
  type BoardMember,
  type BoardResolution,
  boardDocuments,
  boardMeetings,
  boardMembers,
  boardMemberTypes,
  boardResolutions,
  meetingsOf,
} from './records.tsx'
import { countVotes, VoteList } from './votes.tsx'

/** The company's board: who sits there, when it meets, what it decided and what it reads. */
export default function BoardManagement() {
  const { scopeId, canEdit } = useFundraiseState()
  const members = useEntryRows(boardMembers.records)
  const meetings = useEntryRows(boardMeetings.records)
  // Rebuilt only when the members change. Opening the member dialog renders the page again, and
  // the memo then keeps handing the list the same register.
  const meetingRegister = useMemo(() => meetingsOf(members), [members])
  // Needs both lists: the meetings for the choice of meeting, the members for the vote of each
  // director.
  const resolutions = useMemo(
    () => boardResolutions(meetings as never, members),
    [meetings, members],
  )
  const documents = useMemo(() => boardDocuments(meetings as never), [meetings])
  // Three states in one: undefined keeps the dialog closed, 'new' opens it empty, and a member
  // opens it with that entry.
  const [edited, setEdited] = useState<BoardMember | 'new'>()
  return (
    <>
      <Section
        title="Members"
        actions={
          canEdit && (
            <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
              Add member
            </Button>
          )
        }
      >
        {members.length === 0 ? (
          <EmptyState
            icon={boardMembers.icon as typeof Mail}
            title="No board members yet"
            description={boardMembers.hint}
          />
        ) : (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
            {members.map((member) => (
              <BoardMemberCard
                key={member.id}
                member={member}
                onEdit={canEdit ? () => setEdited(member) : undefined}
              />
            ))}
          </ul>
        )}
      </Section>
      <OpenEntries
        title="Meetings"
        register={meetingRegister}
        arrange={newestFirst}
        head={(meeting) => <MeetingHead meeting={meeting} />}
        body={(meeting) => <MeetingBody meeting={meeting} members={members} />}
      />
      <SecondOfferContext value>
        <OpenEntries
          title="Resolutions"
          register={resolutions}
          head={(resolution) => (
            <RowHead
              title={[resolution.number, resolution.title].filter(Boolean).join(' · ')}
              detail={countVotes(resolution)}
            >
              <Badge>{capitalize(resolution.category)}</Badge>
              <EntryStatus register={resolutions} value={resolution.status} />
            </RowHead>
          )}
          body={(resolution) => (
            <ResolutionBody
              resolution={resolution}
              members={members}
              meeting={meetings.find(({ id }) => id === resolution.meetingId)}
            />
          )}
        />
        <Section title="Documents">
          <EntryList register={documents} isPart />
        </Section>
      </SecondOfferContext>
      {edited && (
        <RegisterDialog
          register={boardMembers}
          scopeId={scopeId}
          entry={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}

/**
 * Compares the days as text, so the later one comes first. `toSorted` returns a new array and
 * leaves the rows it was given in their order.
 */
const newestFirst = <Row extends Pick<BoardMeeting, 'date'>>(rows: readonly Row[]) =>
  rows.toSorted((a, b) => (a.date < b.date ? 1 : -1))

interface EntryStatusProps {
  /**
   * Asks for no more than the statuses, so that registers of different rows fit, as meetings and
   * resolutions do.
   */
  register: { statuses?: { values: Record<string, { label: string; tone?: Tone }> } }
  value: string
}

const EntryStatus = ({ register, value }: EntryStatusProps) => {
  // A value the register doesn't know is shown as it is stored, without a tone, and so stays
  // visible.
  const status = register.statuses?.values[value]
  return <StatusBadge tone={status?.tone}>{status?.label ?? value}</StatusBadge>
}

function MeetingHead({ meeting }: { meeting: BoardMeeting }) {
  // Time and place may be null and are then left out along with their separator: a day and '10:00'
  // alone give two parts and one dot.
  const { title, date, time, location, type, status, minutesApproved } = meeting
  const { day } = useNotation()
  return (
    <RowHead title={title} detail={[day(date), time, location].filter(Boolean).join(' · ')}>
      {minutesApproved && <Badge tone="success">Minutes approved</Badge>}
      <Badge>{capitalize(type)}</Badge>
      <EntryStatus register={boardMeetings} value={status} />
    </RowHead>
  )
}

interface MeetingBodyProps {
  meeting: BoardMeeting
  members: readonly BoardMember[]
}

function MeetingBody({ meeting, members }: MeetingBodyProps) {
  // Both lists are optional on a meeting; the defaults let the code below count and map them
  // without asking first.
  const { id, agenda, status, attendees = [], absentees = [] } = meeting
  // The same ids read differently by status: 'Present' once the meeting is completed, 'Invited'
  // for every other status, cancelled ones included.
  const people = [
    [status === 'completed' ? 'Present' : 'Invited', attendees],
    ['Absent', absentees],
  ] as const
  // A group without ids gets no line. An id that matches no member finds no name and is filtered
  // out, so the commas stay right.
  return (
    <div className="flex flex-col gap-4 pb-2">
      {people.map(
        ([label, ids]) =>
          ids.length > 0 && (
            <p key={label}>
              <span className="text-muted-foreground">{label}: </span>
              {ids
                .map((one) => members.find((member) => member.id === one)?.name)
                .filter(Boolean)
                .join(', ')}
            </p>
          ),
      )}
      {agenda && <p className="whitespace-pre-line">{agenda}</p>}
      <MeetingAgenda meetingId={id} />
    </div>
  )
}

interface ResolutionBodyProps {
  resolution: BoardResolution
  members: readonly BoardMember[]
  /**
   * Undefined when the resolution names no meeting, or one that isn't among the rows.
   */
  meeting: Pick<BoardMeeting, 'title' | 'date'> | undefined
}

function ResolutionBody({ resolution, members, meeting }: ResolutionBodyProps) {
  const { description, effectiveDate, votes } = resolution
  const { day } = useNotation()
  // Either fact can be missing. With both, the line reads like 'Inaugural Board Meeting, … · In
  // force from …'.
  const facts = [
    meeting && `${meeting.title}, ${day(meeting.date)}`,
    effectiveDate && `In force from ${day(effectiveDate)}`,
  ]
  // A resolution whose votes are a count in words gets an empty list here, as `VoteList` reads
  // only lists; its count stands in the row's head, from `countVotes`.
  return (
    <div className="flex flex-col gap-3 pb-2">
      {description && <p className="whitespace-pre-line">{description}</p>}
      <VoteList votes={votes} members={members} />
      <p className="text-muted-foreground text-xs">{facts.filter(Boolean).join(' · ')}</p>
    </div>
  )
}

/**
 * Without `onEdit` the whole menu is left out, Delete included, so this one prop decides about
 * both commands.
 */
function BoardMemberCard({ member, onEdit }: { member: BoardMember; onEdit?: () => void }) {
  const { id, name, role, type, isChair, firm, email, phone, joinedDate, committee = [] } = member
  const { day } = useNotation()
  // Undefined for a type outside the table, in which case the card has no badge.
  const look = boardMemberTypes[type]
  // Pairs of icon and text; a pair whose text is null or empty is skipped below. The check on
  // `joinedDate` keeps 'Joined' from standing without a day.
  const lines = [
    [Building2, firm],
    [Mail, email],
    [Phone, phone],
    [CalendarDays, joinedDate && `Joined ${day(joinedDate)}`],
  ] as const
  return (
    <li>
      <GlassCard className="flex h-full flex-col gap-3">
        <header className="flex items-start gap-3">
          <Avatar name={name} className="size-10" />
          <div className="min-w-0 flex-1">
            <p className="flex items-center gap-2">
              <span className="truncate font-medium">{name}</span>
              {isChair && <Badge tone="warning">CHAIR</Badge>}
            </p>
            <p className="flex items-center gap-2 text-muted-foreground">
              <span className="truncate">{role}</span>
              {look && <LookBadge look={look} />}
            </p>
          </div>
          {onEdit && (
            <CommandMenu
              label={`Actions for ${name}`}
              commands={[
                { id: `board-member.edit.${id}`, label: 'Edit', run: onEdit },
                {
                  id: `board-member.remove.${id}`,
                  label: 'Delete',
                  destructive: true,
                  // Nothing here takes the id out of votes or attendance. `VoteList` then says 'A
                  // former member', and `MeetingBody` leaves the name out.
                  run: () => boardMembers.records.remove(id),
                },
              ]}
            />
          )}
        </header>
        <ul className="flex flex-col gap-1 text-muted-foreground">
          {lines.map(([Icon, text]) =>
            text ? (
              <li key={text} className="flex min-w-0 items-center gap-2">
                <Icon aria-hidden className="size-3.5 shrink-0" />
                <span className="truncate">{text}</span>
              </li>
            ) : null,
          )}
        </ul>
        {committee.length > 0 && (
          <p className="flex flex-wrap gap-1">
            {committee.map((one) => (
              <Badge key={one}>{one}</Badge>
            ))}
          </p>
        )}
      </GlassCard>
    </li>
  )
}
