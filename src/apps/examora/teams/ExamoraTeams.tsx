/*
 * Shows the assessment team as a table, lets admins add, re-role and remove members, and points to
 * the answers waiting to be graded. The rights come from isAdmin, which gates both the add command
 * and the commands of each row. Adding opens a dialog that reads the team itself, to leave out
 * those already in it. The review queue below stands apart from the members and depends on the
 * counts of the workspace alone.
 */
import { PenLine, Trash2, UserPlus, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { plural } from '#lib/text.ts'
import { HueChip } from '../parts/chips.tsx'
import { type TeamRole, useExamora } from '../parts/useExamora.ts'
import { useCounts } from '../records/figures.ts'
import { roleLooks, useExamoraTeam } from '../records/team.ts'

/**
 * Built from roleLooks, so a role added there turns up in the row commands and in the dialog
 * without a change here. The cast is needed because Object.keys gives plain strings.
 */
const roles = (Object.keys(roleLooks) as TeamRole[]).map((value) => ({
  value,
  label: roleLooks[value].label,
  detail: roleLooks[value].description,
}))

/** Who works on the assessments, and with which rights. Admins of the workspace always do. */
export default function ExamoraTeams() {
  const { workspaceId, isAdmin } = useExamora()
  const { members, query, updateRole, removeMember } = useExamoraTeam(workspaceId)
  const { figure } = useNotation()
  const [isAdding, setAdding] = useState(false)
  type Member = (typeof members)[number]

  // One command for two places, the toolbar and the empty table, so both follow the same right and
  // open the same dialog.
  const add: Command = {
    id: 'team.add',
    label: 'Add to the team',
    icon: UserPlus,
    available: isAdmin,
    // Only raises a flag. The dialog is mounted while it is set, so each opening starts with an
    // empty choice.
    run: () => setAdding(true),
  }
  // Offers each role but the one held, then removal. Command ids carry the member's id, and the
  // role where there is one, so they differ between rows and between roles.
  const commandsOf = ({ id, name, role }: Member): Command[] => [
    ...roles
      .filter(({ value }) => value !== role)
      .map(({ value, label }) => ({
        id: `team.${value}.${id}`,
        label: `Make ${label.toLowerCase()}`,
        available: isAdmin,
        run: () => updateRole({ id, role: value }),
      })),
    {
      id: `team.remove.${id}`,
      label: 'Remove…',
      icon: Trash2,
      destructive: true,
      available: isAdmin,
      run: async () => {
        // Removal waits for the answer here, and anything but a yes ends without a change.
        const isSure = await confirm({
          title: `Remove ${name} from the team?`,
          description: 'They see no candidates and no tests any more. What they graded stays.',
          confirmLabel: 'Remove',
          destructive: true,
        })
        if (isSure) await removeMember(id)
      },
    },
  ]
  // Memoised so that the table gets the same columns until the number notation changes. The cells
  // still read the clock whenever they are drawn, so the relative times are not frozen along with
  // the columns.
  const columns = useMemo(
    (): Column<Member>[] => [
      {
        id: 'name',
        header: 'Name',
        minWidth: 220,
        sort: ({ name }) => name,
        cell: ({ name, email }) => (
          <span className="flex min-w-0 items-center gap-2.5">
            <Avatar name={name} className="size-6" />
            <span className="truncate font-medium">{name}</span>
            <span className="truncate text-muted-foreground">{email !== name && email}</span>
          </span>
        ),
      },
      {
        id: 'role',
        header: 'Role',
        width: 130,
        // Sorts by the stored role, not by the label shown, so the order can differ from the
        // alphabet of the chips.
        sort: ({ role }) => role,
        cell: ({ role }) => {
          // Every role that can be stored needs an entry in roleLooks, as taking label and color
          // from a missing one would throw while drawing the row.
          const { label, color } = roleLooks[role as TeamRole]
          return <HueChip color={color}>{label}</HueChip>
        },
      },
      {
        id: 'reviews',
        header: 'Reviews',
        width: 110,
        align: 'right',
        sort: ({ reviews }) => reviews,
        cell: ({ reviews }) => figure(reviews),
      },
      {
        id: 'last',
        header: 'Last review',
        width: 150,
        sort: ({ last_review_at }) => last_review_at,
        // Someone who has not reviewed yet has no date, and gets a dash in place of a time.
        cell: ({ last_review_at }) => (last_review_at ? timeAgo(last_review_at, new Date()) : '—'),
      },
    ],
    [figure],
  )
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Only they see tests, candidates and results: any other colleague may be a candidate
          tomorrow. {plural(members.length, 'person', 'people')}, and the admins of the workspace.
        </p>
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Team"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={isAdmin ? commandsOf : undefined}
        fill
        empty={
          <EmptyState
            icon={Users}
            title="Nobody but the admins yet"
            description="Reviewers grade written answers without names. Managers see candidates and results."
            command={add}
          />
        }
      />
      <ReviewQueue />
      {isAdding && <MemberDialog onClose={() => setAdding(false)} />}
    </>
  )
}

/** What waits for a person's judgement, whoever takes it. */
function ReviewQueue() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { data } = useCounts(workspaceId)
  // Without counts nothing is shown. Falling through to a zero would claim that no answer waits
  // before that is known.
  if (!data) return null
  return (
    <Card className="flex shrink-0 items-center gap-3">
      <PenLine aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block font-medium">Review queue</span>
        <span className="text-muted-foreground">
          {data.to_grade > 0
            ? `${plural(data.to_grade, 'written answer')} to grade, without names.`
            : 'No answer waits to be graded.'}
        </span>
      </span>
      {data.to_grade > 0 && (
        <Button size="sm" variant="outline" onClick={() => open('grading')}>
          Grade
        </Button>
      )}
    </Card>
  )
}

/**
 * Collects a colleague and a role for one new membership. Both are local, so closing the dialog
 * forgets them.
 */
function MemberDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId } = useExamora()
  const { members, addMember } = useExamoraTeam(workspaceId)
  const [userId, setUserId] = useState('')
  // The help text under the field is looked up from this value, so it explains the role currently
  // selected.
  const [role, setRole] = useState<TeamRole>('reviewer')
  // Guests cannot be chosen, nor can people already on the team. The match is by user id, since
  // names may repeat: with five colleagues, one a guest and two already members, two are left to
  // choose from.
  const others = useColleagues().filter(
    (colleague) =>
      colleague.role !== 'guest' && !members.some(({ user_id }) => user_id === colleague.userId),
  )
  return (
    <FormDialog
      title="Add to the team"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // Awaited so that the form's submit ends only with the addition itself, and a failure
        // reaches the form dialog instead of getting lost.
        await addMember({ workspace_id: workspaceId, user_id: userId, role })
      }}
    >
      <Field label="Colleague">
        <Select
          required
          placeholder="Choose somebody"
          value={userId}
          onValueChange={setUserId}
          options={others.map(({ userId: value, name, email }) => ({
            value,
            label: name,
            detail: email,
          }))}
        />
      </Field>
      <Field label="Role" help={roleLooks[role].description}>
        <Select value={role} onValueChange={setRole} options={roles} />
      </Field>
    </FormDialog>
  )
}
