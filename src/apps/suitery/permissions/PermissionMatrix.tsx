/*
 * Draws a read-only table with one row for each entry of orgPermissions and one column for each
 * role in orgRoles. The rights themselves are static data; the one live input is the reader's own
 * role from useOrganization, which tints a column and marks it "You". Nothing is granted or
 * checked here, so a change to a real right needs a matching change in orgPermissions to show up.
 * The category headings span four columns, one for the names and three for the roles.
 */
import { CircleCheck, CircleMinus, CircleX } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Section } from '#core/ui/Page.tsx'
import { orgRoles, roleLabels } from '#lib/organizations/roles.ts'
import { capitalize } from '#lib/text.ts'
import { useOrganization } from '../records/organization.ts'
import { type Level, orgPermissions } from './orgPermissions.ts'

/**
 * The label serves twice, as the tooltip and as the text for screen readers, so it has to make
 * sense without the icon.
 */
const looks = {
  full: { icon: CircleCheck, ink: 'text-success', label: 'Yes' },
  partial: { icon: CircleMinus, ink: 'text-warning', label: 'For their own teams' },
  none: { icon: CircleX, ink: 'text-destructive', label: 'No' },
}

function PermissionLevelIcon({ level }: { level: Level }) {
  // A level that has no look of its own is drawn as "No", so an unexpected value understates a
  // right instead of breaking the page.
  const { icon: Icon, ink, label } = looks[level] ?? looks.none
  return (
    <span title={label}>
      <Icon aria-hidden className={cn('mx-auto size-4.5 animate-pop', ink)} />
      <span className="sr-only">{label}</span>
    </span>
  )
}

/** What each role may do here. */
export default function PermissionMatrix() {
  // This is undefined until the roles are read, and for a reader who holds no role in the
  // organisation; then no column is tinted.
  const { currentUserRole } = useOrganization()
  // Map.groupBy keeps groups in the order in which they first appear, so the sections follow the
  // order of the list: members, teams, settings, analytics.
  const categories = Map.groupBy(orgPermissions, ({ category }) => category)
  return (
    <Section
      title="Permission Matrix"
      description="Overview of what each role can do in the organization"
    >
      <Card className="overflow-x-auto p-0">
        <table className="w-full">
          <thead>
            <tr className="border-b">
              <th className="px-4 py-2 text-left font-medium">Permission</th>
              {orgRoles.map((role) => (
                <th
                  key={role}
                  className={cn(
                    'w-28 px-3 py-2 font-medium',
                    role === currentUserRole && 'bg-accent',
                  )}
                >
                  {roleLabels[role]}
                  {role === currentUserRole && (
                    <span className="block font-normal text-muted-foreground text-xs">You</span>
                  )}
                </th>
              ))}
            </tr>
          </thead>
          {[...categories].map(([category, entries]) => (
            <tbody key={category} className="border-b last:border-0">
              <tr>
                <th
                  colSpan={4}
                  className="px-4 pt-3 pb-1 text-left font-medium text-muted-foreground text-xs"
                >
                  {capitalize(category)}
                </th>
              </tr>
              {entries.map(({ id, name, description, levels }) => (
                <tr key={id}>
                  <td className="px-4 py-2">
                    {name}
                    <span className="block text-muted-foreground text-xs">{description}</span>
                  </td>
                  {orgRoles.map((role) => (
                    <td
                      key={role}
                      className={cn('text-center', role === currentUserRole && 'bg-accent')}
                    >
                      <PermissionLevelIcon level={levels[role]} />
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          ))}
        </table>
      </Card>
    </Section>
  )
}
