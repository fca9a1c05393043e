/**
 * Holds the fixed list of rights that the permission matrix draws, each with a level for the three
 * roles. Entries are built by one helper, which fills in the levels that are not given, so a short
 * entry is a right for admins alone. The order of the list is the order on the page, both of the
 * categories and of the rows in them.
 */
export type Level = 'full' | 'partial' | 'none'

interface Permission {
  /**
   * Serves as the React key of its row, so it must be unique in the list.
   */
  id: string
  name: string
  description: string
  category: 'members' | 'teams' | 'settings' | 'analytics'
  /**
   * A Record makes the compiler ask for a level for each of the three roles.
   */
  levels: Record<'org_admin' | 'team_lead' | 'member', Level>
}

/**
 * Admins get "full" without being asked for, and the other two fall back to "none". With 'teams'
 * and 'partial' the levels become full, partial, none. A level for members can only be given after
 * one for team leads.
 */
const entry = (
  [id, name, description]: [string, string, string],
  category: Permission['category'],
  team_lead: Level = 'none',
  member: Level = 'none',
): Permission => ({
  id,
  name,
  description,
  category,
  levels: { org_admin: 'full', team_lead, member },
})

/** What each role may do, as the database holds it. "Partial" means one's own teams. */
export const orgPermissions: Permission[] = [
  entry(
    [
      'invite_members',
      'Invite Members',
      'Send invitations to new members to join the organization',
    ],
    'members',
  ),
  entry(
    ['remove_members', 'Remove Members', 'Remove existing members from the organization'],
    'members',
  ),
  entry(
    ['change_roles', 'Change Member Roles', 'Promote or demote members to different roles'],
    'members',
  ),
  entry(
    ['view_members', 'View All Members', 'See the complete list of organization members'],
    'members',
    'full',
    'full',
  ),
  entry(
    ['view_directory', 'Access Directory', 'Browse the member directory with detailed profiles'],
    'members',
    'full',
    'full',
  ),
  entry(['create_teams', 'Create Teams', 'Create new teams within the organization'], 'teams'),
  entry(['delete_teams', 'Delete Teams', 'Remove teams from the organization'], 'teams'),
  entry(
    ['manage_team_members', 'Manage Team Members', 'Add or remove members from teams'],
    'teams',
    'partial',
  ),
  entry(
    ['update_team_settings', 'Update Team Settings', 'Modify team name, description, and icon'],
    'teams',
    'partial',
  ),
  entry(
    ['view_teams', 'View All Teams', 'See all teams and their members'],
    'teams',
    'full',
    'full',
  ),
  entry(
    [
      'update_org_settings',
      'Update Organization',
      'Modify organization name, description, and icon',
    ],
    'settings',
  ),
  entry(
    ['delete_org', 'Delete Organization', 'Permanently delete the organization and all data'],
    'settings',
  ),
  entry(
    [
      'manage_announcements',
      'Manage Announcements',
      'Create and manage organization-wide announcements',
    ],
    'settings',
  ),
  entry(
    ['manage_goals', 'Manage Goals', 'Create and manage organization goals and OKRs'],
    'settings',
    'partial',
  ),
  entry(
    ['view_analytics', 'View Analytics', 'Access organization analytics and insights'],
    'analytics',
  ),
  entry(['export_data', 'Export Data', 'Export activity logs and member data'], 'analytics'),
]
