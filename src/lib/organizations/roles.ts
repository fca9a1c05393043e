export const orgRoles = ['org_admin', 'team_lead', 'member'] as const
export type OrgRole = (typeof orgRoles)[number]

/** How a role is called; one that isn't listed is shown as it is stored. */
export const roleLabels: Record<string, string | undefined> = {
  org_admin: 'Admin',
  team_lead: 'Team Lead',
  member: 'Member',
}

const upwards: readonly string[] = [...orgRoles].reverse()

/** One step up; after the highest comes the lowest, and so it does after one that isn't listed. */
export const nextRole = (role: string): OrgRole =>
  upwards[(upwards.indexOf(role) + 1) % upwards.length] as OrgRole
