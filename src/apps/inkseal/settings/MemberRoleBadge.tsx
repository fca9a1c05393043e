import { ChevronDown } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import type { MemberRole } from '#core/workspaces/people/memberRoles.ts'
import { roleLook } from './memberRoles.ts'

interface MemberRoleBadgeProps {
  role: string
  canManage: boolean
  isOwner: boolean
  onRoleChange?: (role: MemberRole) => void
}

/** A member's role; whoever manages members changes it here. */
export function MemberRoleBadge({ role, canManage, isOwner, onRoleChange }: MemberRoleBadgeProps) {
  const { label, tone, icon: Icon } = roleLook(role)
  if (!canManage || isOwner || !onRoleChange) {
    return (
      <Badge tone={tone}>
        <Icon aria-hidden className="size-3" /> {label}
      </Badge>
    )
  }
  return (
    <DropdownMenu
      align="end"
      trigger={
        <button type="button" aria-label={`Role: ${label}`} className="rounded-sm">
          <Badge tone={tone}>
            <Icon aria-hidden className="size-3" /> {label}
            <ChevronDown aria-hidden className="size-3" />
          </Badge>
        </button>
      }
    >
      {(['admin', 'editor', 'viewer'] as const)
        .filter((other) => other !== role)
        .map((other) => (
          <MenuItem key={other} icon={roleLook(other).icon} onClick={() => onRoleChange(other)}>
            {roleLook(other).label}
          </MenuItem>
        ))}
    </DropdownMenu>
  )
}
