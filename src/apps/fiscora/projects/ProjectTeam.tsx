import { Pencil, UserMinus, UserPlus, Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { exactSum } from '#lib/number.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import type { TimeEntry } from '../time/timeEntries.ts'
import { MemberDialog } from './MemberDialog.tsx'
import { type ProjectMember, useProjectMembers } from './projectMembers.ts'
import type { FinanceProject } from './projects.ts'

interface ProjectTeamProps {
  project: FinanceProject
  entries: readonly TimeEntry[]
  canEdit: boolean
}

const nameOf = ({ display_name, email }: ProjectMember) => display_name || email || 'Someone'

/** Who works on a project and at which rate. Members log time here even if they may only look otherwise. */
export function ProjectTeam({ project, entries, canEdit }: ProjectTeamProps) {
  const { money, figure } = useFinanceFormats()
  const { query, members, removeMember } = useProjectMembers(project.id)
  const [edited, setEdited] = useState<ProjectMember | 'new'>()
  const columns = useMemo<Column<ProjectMember>[]>(() => {
    const hours = ({ user_id }: ProjectMember) =>
      exactSum(entries.filter((entry) => entry.user_id === user_id).map((entry) => entry.hours))
    return [
      {
        id: 'name',
        header: 'Name',
        sort: nameOf,
        cell: (member) => (
          <span className="flex items-center gap-2">
            <Avatar name={nameOf(member)} className="size-6" />
            {nameOf(member)}
          </span>
        ),
      },
      { id: 'role', header: 'Role', sort: ({ role }) => role, cell: ({ role }) => role },
      {
        id: 'rate',
        header: 'Hourly rate',
        width: 150,
        align: 'right',
        sort: ({ hourly_rate }) => hourly_rate,
        cell: ({ hourly_rate }) =>
          hourly_rate === null ? (
            <span className="text-muted-foreground">{money(project.default_rate ?? 0)}</span>
          ) : (
            money(hourly_rate)
          ),
      },
      {
        id: 'hours',
        header: 'Hours',
        width: 100,
        align: 'right',
        sort: hours,
        cell: (member) => figure(hours(member), 2),
      },
    ]
  }, [entries, money, figure, project.default_rate])
  const add = () => setEdited('new')
  return (
    <div className="flex flex-col gap-3">
      {canEdit && members.length > 0 && (
        <Button size="sm" variant="outline" className="self-end" onClick={add}>
          <UserPlus aria-hidden /> Add member
        </Button>
      )}
      <DataTable
        label="Team"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={
          canEdit
            ? (member) => [
                {
                  id: `member.edit.${member.id}`,
                  label: 'Edit',
                  icon: Pencil,
                  run: () => setEdited(member),
                },
                {
                  id: `member.remove.${member.id}`,
                  label: 'Remove',
                  icon: UserMinus,
                  destructive: true,
                  run: () => removeMember(member.id),
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            icon={Users}
            title="No members yet"
            description="Members log time on this project, each at a rate of their own."
            {...(canEdit && { actionLabel: 'Add member', onAction: add })}
          />
        }
      />
      {edited && (
        <MemberDialog
          project={project}
          member={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}
