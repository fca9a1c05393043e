export const orgRoles = ['org_admin', 'team_lead', 'member'] as const
export type OrgRole = (typeof orgRoles)[number]

/** How a role is called; one that isn't listed is shown as it is stored. */
export const roleLabels: Record<string, string | undefined> = {
  org_admin: 'Admin',
  team_lead: 'Team Lead',
  member: 'Member',
}
