import { UserMinus } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { capitalize } from '#lib/text.ts'
import type { WorkspaceMember } from '../../../records/workspaceMembers.ts'
import { type AccessRole, accessLevels, labelOfLevel, worksOnRecords } from '../access.ts'
import { LevelSelect } from './LevelSelect.tsx'

interface MemberAccessRowProps {
  member: WorkspaceMember
  assignedRole: AccessRole | undefined
  /** What they have without a level of their own; without one they see everything. */
  inherited?: AccessRole
  /** Without it the level is only shown. */
  onRoleChange?: (role: AccessRole | undefined) => void
  /** Without it the person can't be removed by whoever looks at the list. */
  onRemove?: () => void
}

export function MemberAccessRow({
  member,
  assignedRole,
  inherited,
  onRoleChange,
  onRemove,
}: MemberAccessRowProps) {
  const { displayName, email, avatarUrl, workspaceRole } = member
  const isAdmin = workspaceRole === 'owner' || workspaceRole === 'admin'
  const becomesEditor = !isAdmin && workspaceRole !== 'editor' && worksOnRecords(assignedRole)
  const isInheriting = !isAdmin && !assignedRole
  return (
    <div className="flex items-center gap-3">
      <Avatar name={(displayName || email || '?').charAt(0)} src={avatarUrl} className="size-8" />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{displayName || email || 'Unknown'}</p>
        <p className="truncate text-muted-foreground text-xs">
          {becomesEditor && 'Becomes an editor of the workspace'}
          {isInheriting && `${labelOfLevel(inherited)} by default · `}
          {!becomesEditor && (email || 'no email')}
        </p>
      </div>
      <Badge tone="outline">{capitalize(workspaceRole)}</Badge>
      {isAdmin ? (
        <Tooltip content="Workspace admins always have full access.">
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reaches the explanation too. */}
          <span tabIndex={0} className="w-36 px-2.5 text-muted-foreground">
            Full access
          </span>
        </Tooltip>
      ) : (
        <LevelSelect
          levels={accessLevels}
          none="Unassigned"
          label={`Access level for ${email || 'member'}`}
          value={assignedRole}
          onChange={onRoleChange}
        />
      )}
      {onRemove ? (
        <IconButton
          icon={UserMinus}
          size="icon-sm"
          label={`Remove ${displayName || email || 'this person'}`}
          onClick={onRemove}
        />
      ) : (
        <span className="w-7" />
      )}
    </div>
  )
}
