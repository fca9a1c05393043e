/*
 * Shows a member's role as a coloured badge and, unless disabled, makes that badge the trigger of
 * a menu of roles. A choice goes through choose to the caller's onRoleChange. The role itself is
 * not kept here, so the badge changes once the caller passes a new currentRole.
 */
import { Shield } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { type OrgRole, orgRoles, roleLabels } from '#lib/organizations/roles.ts'

const tones = { org_admin: 'warning', team_lead: 'primary', member: 'neutral' } as const

interface MemberRolePickerProps {
  currentRole: OrgRole
  onRoleChange: (role: OrgRole) => Promise<unknown>
  disabled: boolean
}

/** The badge of a role; whoever may change it presses it. */
export function MemberRolePicker({ currentRole, onRoleChange, disabled }: MemberRolePickerProps) {
  const [isPending, setPending] = useState(false)
  const badge = (
    <Badge tone={tones[currentRole]}>
      <Shield aria-hidden className="size-3" /> {roleLabels[currentRole] ?? currentRole}
    </Badge>
  )
  // Without the right to change, the bare badge is returned, with no button around it.
  if (disabled) return badge
  const choose = async (role: OrgRole) => {
    // Picking the role already held would cost a pointless write.
    if (role === currentRole) return
    setPending(true)
    // The button is locked while the promise runs, and finally unlocks it after a failure too.
    await onRoleChange(role).finally(() => setPending(false))
  }
  return (
    <DropdownMenu
      trigger={
        <button
          type="button"
          title="Click to change role"
          disabled={isPending}
          className="rounded-md hover:brightness-95 disabled:opacity-50 dark:hover:brightness-125"
        >
          {badge}
        </button>
      }
    >
      <MenuChoice
        value={currentRole}
        onValueChange={choose}
        options={orgRoles.map((value) => ({ value, label: roleLabels[value] }))}
      />
    </DropdownMenu>
  )
}
