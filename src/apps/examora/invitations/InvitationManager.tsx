/*
 * Lists the invitations of a workspace, or of one assessment, page by page with a search and a
 * filter by status. Both narrow the query itself and not the rows already loaded. What can be done
 * with a row depends on its status, on how it ended and on who created it. Two pieces of state
 * open the dialogs: `isInviting` for new invitations and `late` for more time.
 */
import { Clock, Link2, Mail, RotateCw, SearchX, Send, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { invitationStatuses } from '#lib/assessments/vocabulary.ts'
import { InvitationChip, Score } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useCounts } from '../records/figures.ts'
import {
  type AssessmentInvitation,
  copyLink,
  invitations,
  resendInvitation,
  revokeInvitation,
} from '../records/invitations.ts'
import { useLetters } from '../records/messages.ts'
import { AddTimeDialog } from './AddTimeDialog.tsx'
import { InviteDialog } from './InviteDialog.tsx'

interface InvitationManagerProps {
  /** On the screen of one assessment: it alone. */
  assessmentId?: string
}

/** Who was invited to what, and how far they are. */
export default function InvitationManager({ assessmentId }: InvitationManagerProps) {
  const { workspaceId, userId } = useExamora()
  const { open } = useFrame()
  const { date } = useNotation()
  // These counts cover the whole workspace. The filter chips therefore show them there alone, and
  // go without numbers on the screen of one assessment.
  const counts = useCounts(workspaceId).data?.invitations
  // The `!` rests on `useLetters` having an entry for this key from the first render on, before
  // anything was loaded. `resendInvitation` gets this letter.
  const letter = useLetters(workspaceId).find(({ key }) => key === 'assessment_invite')!
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('')
  const [isInviting, setInviting] = useState(false)
  // The invitations that the dialog for more time is about; undefined keeps it closed. A row's own
  // command puts in one, the selection puts in all that were picked.
  const [late, setLate] = useState<readonly AssessmentInvitation[]>()
  // The settled text goes to the query, so it is not read anew at each key. The filters are spread
  // in under a condition: an empty status adds no key at all, where `status: ''` would ask for
  // rows with an empty status.
  const { rows, query, readOn } = invitations.usePages(workspaceId, {
    search: { text: useSettled(search), columns: ['called', 'candidate_email'] },
    only: {
      ...(status && { status }),
      ...(assessmentId && { assessment_id: assessmentId }),
    },
  })
  // Shared by the toolbar and the empty list. The toolbar leaves it out on the screen of one
  // assessment.
  const invite: Command = {
    id: 'invitation.add',
    label: 'Invite',
    icon: Send,
    run: () => setInviting(true),
  }
  // Who is how far decides what is offered. An invitation that was sent or opened can be sent
  // again, get more time or be revoked. Once started, more time is what remains. An expired one
  // can be sent again, and gets more time if it was time that ended it.
  const commandsOf = (row: AssessmentInvitation): Command[] => [
    {
      id: `invitation.link.${row.id}`,
      label: 'Copy link',
      icon: Link2,
      // Whoever has the link answers in the candidate's name.
      available: row.created_by === userId,
      run: () => copyLink(row.id),
    },
    {
      id: `invitation.resend.${row.id}`,
      label: 'Resend',
      icon: RotateCw,
      available: ['sent', 'opened', 'expired'].includes(row.status),
      run: () => resendInvitation(row.id, letter),
    },
    {
      id: `invitation.time.${row.id}`,
      label: 'More time…',
      icon: Clock,
      available: ['sent', 'opened', 'started'].includes(row.status) || row.ended_by === 'time',
      // A list of one, so that the same dialog serves a row and a selection.
      run: () => setLate([row]),
    },
    {
      id: `invitation.revoke.${row.id}`,
      label: 'Revoke',
      icon: Undo2,
      destructive: true,
      available: row.status === 'sent' || row.status === 'opened',
      run: () => revokeInvitation(row.id),
    },
  ]
  // On the screen of one assessment its title would be the same in each row, so the column is left
  // out. That makes `assessmentId` a dependency of the memo.
  const columns = useMemo(
    (): Column<AssessmentInvitation>[] => [
      {
        id: 'candidate',
        header: 'Candidate',
        minWidth: 200,
        // `||` and not `??`, so that an empty name reads "Unknown" as well. The name may take two
        // thirds of the width at most, which leaves room for the address.
        cell: ({ candidate_name, candidate_email }) => (
          <span className="flex min-w-0 gap-2">
            <span className="max-w-2/3 shrink-0 truncate font-medium">
              {candidate_name || 'Unknown'}
            </span>
            <span className="truncate text-muted-foreground">{candidate_email}</span>
          </span>
        ),
      },
      ...(assessmentId
        ? []
        : [
            {
              id: 'assessment',
              header: 'Assessment',
              minWidth: 160,
              cell: ({ assessment_title }: AssessmentInvitation) => assessment_title || 'Unknown',
            },
          ]),
      {
        id: 'status',
        header: 'Status',
        width: 130,
        cell: (row) => <InvitationChip value={row.status} sentAt={row.sent_at} />,
      },
      {
        id: 'score',
        header: 'Score',
        width: 90,
        align: 'right',
        cell: ({ score }) => <Score value={score} />,
      },
      {
        id: 'sent',
        header: 'Sent',
        width: 110,
        spare: 1,
        // Nothing was sent where the date is missing, so a dash stands in for it and `date` never
        // sees an empty value.
        cell: ({ sent_at }) => (sent_at ? date(sent_at) : '—'),
      },
      {
        id: 'expires',
        header: 'Expires',
        width: 110,
        // An invitation can be made without a last day, and then shows a dash.
        cell: ({ expires_at }) => (expires_at ? date(expires_at) : '—'),
      },
      {
        id: 'started',
        header: 'Started',
        width: 110,
        spare: 2,
        cell: ({ started_at }) => (started_at ? date(started_at) : '—'),
      },
    ],
    [date, assessmentId],
  )
  // The empty list has two faces: with a search or a status set, nothing matched; without them,
  // nobody was invited, and the way to invite is offered. "Show more" appears as long as `readOn`
  // is there and at least one row is shown.
  return (
    <>
      <Toolbar>
        <SearchField label="Search invitations" value={search} onValueChange={setSearch} />
        {!assessmentId && <CommandButton command={invite} variant="default" className="ml-auto" />}
        <FilterChips
          className="basis-full"
          label="Status"
          value={status}
          onValueChange={setStatus}
          options={[
            { value: '', label: 'All' },
            ...Object.entries(invitationStatuses).map(([value, { label }]) => ({
              value,
              label,
              ...(!assessmentId && { count: counts?.[value] ?? 0 }),
            })),
          ]}
        />
      </Toolbar>
      <DataTable
        label="Invitations"
        columns={columns}
        rows={query.data as AssessmentInvitation[] | undefined}
        query={query}
        rowId={({ id }) => id}
        fill={!assessmentId}
        onOpen={({ candidate_id }) => open(`candidates/${candidate_id}`)}
        rowCommands={commandsOf}
        selectionCommands={(picked) => [
          { id: 'invitation.time', label: 'More time', icon: Clock, run: () => setLate(picked) },
        ]}
        empty={
          search || status ? (
            <EmptyState icon={SearchX} title="No invitations found" />
          ) : (
            <EmptyState
              icon={Mail}
              title="Nobody was invited yet"
              description="People get a link. Their time begins when they say so."
              command={invite}
            />
          )
        }
      />
      {readOn && rows.length > 0 && (
        <CommandButton
          className="self-center"
          variant="outline"
          command={{ id: 'invitation.more', label: 'Show more', run: readOn }}
        />
      )}
      {isInviting && (
        <InviteDialog assessmentId={assessmentId} onClose={() => setInviting(false)} />
      )}
      {late && <AddTimeDialog ids={late.map(({ id }) => id)} onClose={() => setLate(undefined)} />}
    </>
  )
}
