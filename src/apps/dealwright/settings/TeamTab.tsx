/*
 * Shows who belongs to the workspace and what was changed in it. Both halves take the workspace id
 * from the CRM context and run their own query, so one can fail or load without the other. Role
 * strings from the data pass through a lookup that gives them a label, icon and color, with the
 * viewer's look for roles it does not know. Audit entries pass through a function that turns their
 * loosely typed details into one sentence, which is printed after the name of whoever acted.
 */
import { useQuery } from '@tanstack/react-query'
import { Crown, Eye, type LucideIcon, Pencil, ShieldCheck, UserMinus } from 'lucide-react'
import { colleaguesOf } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure, writeMoment } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { askAndChangeRole } from '#core/workspaces/people/changeRole.tsx'
import { type MemberRole, memberRoles } from '#core/workspaces/people/memberRoles.ts'
import { askAndRemoveMember } from '#core/workspaces/people/removeMember.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { type AuditLogEntry, useDealwrightAuditLog } from '../records/auditLog.ts'
import { useCrm } from '../records/crm.ts'
import { SettingsSection } from './SettingsSection.tsx'

interface RoleLook {
  label: string
  description: string
  icon: LucideIcon
  color: string
}

/**
 * Kept apart from the table below because it serves twice: as the entry for viewers and as the
 * fallback for unknown roles. A change here alters both.
 */
const viewer: RoleLook = {
  label: 'Viewer',
  description: 'Sees deals, customers and figures.',
  icon: Eye,
  color: '#64748b',
}
/**
 * The keys are compared with role strings as they arrive. Each color is used both as an icon color
 * and inside a CSS color-mix, so it has to be a valid CSS color.
 */
const roles: Record<string, RoleLook> = {
  owner: {
    label: 'Owner',
    description: 'Does everything, and decides who owns the workspace.',
    icon: Crown,
    color: '#f59e0b',
  },
  admin: {
    label: 'Admin',
    description: 'Also shapes stages, connects other systems and decides who may do what.',
    icon: ShieldCheck,
    color: '#8b5cf6',
  },
  editor: {
    label: 'Editor',
    description: 'Works on deals and customers, and sets templates, goals and rules.',
    icon: Pencil,
    color: '#14b8a6',
  },
  viewer,
  guest: {
    label: 'Guest',
    description: 'Sees what other apps share with them, and no deals.',
    icon: Eye,
    color: '#64748b',
  },
}
/**
 * A role without an entry, say "auditor", is shown as Viewer. This affects the display alone and
 * grants or removes no rights.
 */
const lookOf = (role: string) => roles[role] ?? viewer

export default function TeamTab() {
  return (
    <>
      <TeamRolesPanel />
      <AuditLog />
    </>
  )
}

function TeamRolesPanel() {
  const { workspaceId, userId, canManage } = useCrm()
  const { currentWorkspace } = useWorkspace()
  const members = useQuery(colleaguesOf(workspaceId))
  // While no current workspace is at hand the card falls back to the viewer's look, so the markup
  // below can read color, icon and label without checks.
  const own = lookOf(currentWorkspace?.role ?? 'viewer')
  return (
    <SettingsSection
      title="Members"
      description="A role holds in every app of the workspace, the cap table and the books included"
    >
      <div className="flex items-center gap-3 rounded-md border p-3">
        <span
          className="flex size-9 items-center justify-center rounded-md"
          style={{
            color: own.color,
            background: `color-mix(in oklab, ${own.color} 14%, var(--card))`,
          }}
        >
          <own.icon aria-hidden className="size-4" />
        </span>
        <div>
          <p className="font-medium">Your Role: {own.label}</p>
          <p className="text-muted-foreground text-xs">{own.description}</p>
        </div>
      </div>
      <QueryView query={members} failure="The members could not be loaded.">
        {(list) => (
          <ul className="divide-y">
            {list.map(({ memberId, userId: id, name, avatarUrl, role }) => {
              // The icon is renamed with a capital because JSX takes a lowercase tag for an HTML
              // element.
              const { icon: Icon, label, color } = lookOf(role)
              // The user's own row gets a badge and no controls, and owners' rows have no controls
              // either, even for someone who can manage. On the remaining rows a role change is
              // addressed by the membership id, while a removal takes the user id together with
              // the workspace, so the two ids must not be swapped. The cast to MemberRole is not
              // checked at run time.
              const isOwn = id === userId
              return (
                <li key={id} className="flex min-h-13 items-center gap-3 py-1.5">
                  <Avatar name={name} src={avatarUrl} />
                  <div className="min-w-0 flex-1">
                    <p className="flex items-center gap-2">
                      <span className="truncate font-medium">{name}</span>
                      {isOwn && <Badge>You</Badge>}
                    </p>
                    <p className="flex items-center gap-1 text-muted-foreground text-xs">
                      <Icon aria-hidden className="size-3" style={{ color }} />
                      {label}
                    </p>
                  </div>
                  {canManage && !isOwn && role !== 'owner' && (
                    <>
                      <Select<MemberRole>
                        size="sm"
                        className="w-28"
                        aria-label={`Role of ${name}`}
                        value={role as MemberRole}
                        options={[...memberRoles]}
                        onValueChange={(newRole) => askAndChangeRole(name, { memberId, newRole })}
                      />
                      <IconButton
                        icon={UserMinus}
                        size="icon-sm"
                        label={`Remove ${name}`}
                        onClick={() =>
                          currentWorkspace && askAndRemoveMember(currentWorkspace, id, name)
                        }
                      />
                    </>
                  )}
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </SettingsSection>
  )
}

/** "deleted 12 deals", "won the deal “Roof”" */
function toldOf({ action, entityType, entityTitle, details }: AuditLogEntry): string {
  // These two actions concern all data, so they return before the entity type, title and details
  // are read.
  if (action === 'reset') return 'deleted all data'
  if (action === 'brought back') return 'brought all data back'
  // Only a real number is accepted as a count. A count of 0 is falsy further down and reads like a
  // missing one: "the deal" rather than "0 deals".
  const count = typeof details.count === 'number' ? details.count : undefined
  const what = count ? `${writeFigure(count)} ${entityType}s` : `the ${entityType}`
  // The change is added when there is a new value. An action "changed" on a "stage" titled "Roof",
  // from "Open" to "Won", reads: changed the stage “Roof” from Open to Won.
  const change = details.to ? ` from ${details.from} to ${details.to}` : ''
  return `${action} ${what}${entityTitle ? ` “${entityTitle}”` : ''}${change}`
}

function AuditLog() {
  const { workspaceId } = useCrm()
  const log = useDealwrightAuditLog(workspaceId)
  // This hook has to run on every render, also before the log has arrived, so it is given an empty
  // list until then. Entries without a user id are shown as "A program" below and never reach
  // personOf.
  const personOf = usePeople((log.data ?? []).map(({ userId }) => userId))
  // One moment is taken per render, so the ages of all rows are measured from the same point.
  const now = new Date()
  return (
    <SettingsSection
      title="History"
      description="The last hundred changes to deals, settings and members. Nobody can alter it."
    >
      <QueryView
        query={log}
        failure="The history could not be loaded."
        empty={<p className="text-muted-foreground">Nothing yet.</p>}
      >
        {(entries) => (
          <ul className="max-h-96 divide-y overflow-y-auto">
            {entries.map((entry) => (
              <li key={entry.id} className="flex items-baseline gap-3 py-1.5">
                <span className="min-w-0 flex-1">
                  <span className="font-medium">
                    {entry.userId ? personOf(entry.userId).name : 'A program'}
                  </span>{' '}
                  {toldOf(entry)}
                </span>
                <time
                  dateTime={entry.createdAt}
                  title={writeMoment(entry.createdAt)}
                  className="shrink-0 text-muted-foreground text-xs"
                >
                  {timeAgo(entry.createdAt, now)}
                </time>
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </SettingsSection>
  )
}
