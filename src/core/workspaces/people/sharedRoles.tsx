import { memberRoles } from './memberRoles.ts'
import { RoleReach } from './RoleReach.tsx'

/** The roles in what a whole workspace shares, each with what it opens, an app first. Guests come for something narrower. */
export const sharedRoles = (app?: string) =>
  memberRoles.flatMap((role) =>
    role.value === 'guest'
      ? []
      : { ...role, description: <RoleReach role={role.value} app={app} /> },
  )
