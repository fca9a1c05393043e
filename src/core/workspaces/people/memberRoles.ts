import { type SuiteApp, suiteApps } from '#core/apps/suiteApps.ts'

/** The places that admins give in a workspace, the narrowest first. */
export const memberRoles = [
  { value: 'guest', label: 'Guest' },
  { value: 'viewer', label: 'Viewer' },
  { value: 'editor', label: 'Editor' },
  { value: 'admin', label: 'Admin' },
] as const

export type MemberRole = (typeof memberRoles)[number]['value']

/** Who owns a workspace is decided by its owners. */
export const ownerRole = { value: 'owner', label: 'Owner' } as const
export type WorkspacePlace = MemberRole | 'owner'

export const labelOfRole = (role: string): string =>
  [...memberRoles, ownerRole].find(({ value }) => value === role)?.label ?? role

/** What a role opens in an app: its own line, or that of the next narrower one. Guests have only their own. */
export function openedBy(role: MemberRole, { opens }: SuiteApp): string | undefined {
  if (role === 'guest') return opens?.guest
  const upTo = memberRoles.slice(1, memberRoles.findIndex(({ value }) => value === role) + 1)
  return upTo.reduce<string | undefined>((line, { value }) => opens?.[value] ?? line, undefined)
}

/** The apps that keep something of the workspace's, one of them first, each with what a role opens in it. */
export const reachOf = (role: MemberRole, first?: string) =>
  suiteApps()
    .filter(({ opens }) => opens)
    .sort((a, b) => Number(b.id === first) - Number(a.id === first))
    .map((app) => ({ id: app.id, title: app.title, line: openedBy(role, app) }))
