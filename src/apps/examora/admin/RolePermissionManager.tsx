/*
 * Shows for each role of the team what it opens, what it is denied and how many members have it.
 * Everything is worked out from one table that names the least role for each permission, compared
 * with the order of the roles. Nothing can be changed here: the cards only unfold, one at a time,
 * and the button at the end leads to the team itself. Since the table only describes the rights,
 * changing a line here changes what is said and not what the database allows.
 */
import { Check, ChevronDown, Users, X } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { type TeamRole, teamRoles, useExamora } from '../parts/useExamora.ts'
import { roleLooks, useExamoraTeam } from '../records/team.ts'

/** What each place in the team opens, in the order of the groups. The database holds to it. */
const permissions: [category: string, label: string, least: TeamRole][] = [
  ['Assessments', 'Make and change assessments', 'manager'],
  ['Assessments', 'Invite people', 'manager'],
  ['Assessments', 'Give everybody more time', 'manager'],
  ['Candidates', 'See candidates', 'manager'],
  ['Candidates', 'Write notes and scorecards', 'manager'],
  ['Candidates', 'Write to candidates', 'manager'],
  ['Candidates', 'Decide on requests for another form of the test', 'admin'],
  ['Questions', 'See and change questions with their right answers', 'manager'],
  ['Results', 'Grade written answers without names', 'reviewer'],
  ['Results', 'See results', 'manager'],
  ['Results', 'Mend right answers and score again', 'manager'],
  ['Reports', 'Make reports and export results', 'manager'],
  ['Settings', 'Change settings', 'admin'],
  ['Settings', 'Write rules for what happens by itself', 'admin'],
  ['Team', 'See the team', 'reviewer'],
  ['Team', 'Choose the team', 'admin'],
  ['Integrations', 'Connect other systems', 'admin'],
]
/**
 * A Set keeps the order in which values first appear, so the headings follow the table above.
 */
const categories = [...new Set(permissions.map(([category]) => category))]
/**
 * How many denied permissions are named before the rest is summed up as a number.
 */
const mostDenied = 8

/** The three roles of the team, and what they open. */
export default function RolePermissionManager() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { members } = useExamoraTeam(workspaceId)
  // Holds the one unfolded role, so opening a card closes the other. Undefined means that all are
  // closed, which a second click on the open card brings about.
  const [shown, setShown] = useState<TeamRole | undefined>('reviewer')
  // The roles are shown in the opposite order to the one they are kept in. It has to be
  // toReversed, which makes a copy: reversing the shared array in place would also turn round the
  // positions that the comparison below relies on.
  return (
    <>
      {teamRoles.toReversed().map((role) => {
        // A role reaches whatever asks for its own position or an earlier one, so teamRoles has to
        // run from the role with the fewest rights to the one with the most.
        const reaches = (least: TeamRole) => teamRoles.indexOf(role) >= teamRoles.indexOf(least)
        // Of the 17 permissions 2 ask for a reviewer, 10 for a manager and 5 for an admin. As each
        // role includes the ones below it, the cards read 2/17, 12/17 and 17/17.
        const granted = permissions.filter(([, , least]) => reaches(least))
        // The exact rest of what is granted. A reviewer is denied 15, of which 8 are named and the
        // others stand as "+7 more"; a manager is denied 5, which are all named; an admin is
        // denied none, so that section is left out.
        const denied = permissions.filter(([, , least]) => !reaches(least))
        const { label, description, color } = roleLooks[role]
        const isOpen = shown === role
        return (
          <Card key={role} className={cn('p-0', isOpen && 'ring-1 ring-primary')}>
            <button
              type="button"
              aria-expanded={isOpen}
              onClick={() => setShown(isOpen ? undefined : role)}
              className="flex w-full items-center gap-3 p-4 text-start"
            >
              <span aria-hidden className="size-2.5 rounded-full" style={{ background: color }} />
              <span className="min-w-0 flex-1">
                <span className="flex items-center gap-2 font-medium">
                  {label} <Badge>SYSTEM</Badge>
                  <span className="ml-auto font-normal text-muted-foreground text-xs">
                    {granted.length}/{permissions.length} permissions
                  </span>
                </span>
                <span className="text-muted-foreground">{description}</span>
              </span>
              <span className="flex items-center gap-1 text-muted-foreground tabular-nums">
                <Users aria-hidden className="size-4" />
                {members.filter((member) => member.role === role).length}
              </span>
              <ChevronDown
                aria-hidden
                className={cn('size-4 transition-transform', isOpen && 'rotate-180')}
              />
            </button>
            {isOpen && (
              <div className="flex flex-col gap-3 border-t p-4">
                {categories.map((category) => {
                  // A category in which the role has nothing gives false, which React doesn't
                  // draw, so no heading stands over an empty list. For a reviewer only Results and
                  // Team remain.
                  const own = granted.filter(([group]) => group === category)
                  return (
                    own.length > 0 && (
                      <section key={category}>
                        <h2 className="mb-1 text-muted-foreground text-xs">{category}</h2>
                        <ul className="flex flex-wrap gap-x-4 gap-y-1">
                          {own.map(([, text]) => (
                            <li key={text} className="flex items-center gap-1.5">
                              <Check aria-hidden className="size-3.5 text-success" /> {text}
                            </li>
                          ))}
                        </ul>
                      </section>
                    )
                  )
                })}
                {denied.length > 0 && (
                  <section>
                    <h2 className="mb-1 text-muted-foreground text-xs">Denied</h2>
                    <ul className="flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground">
                      {denied.slice(0, mostDenied).map(([, text]) => (
                        <li key={text} className="flex items-center gap-1.5">
                          <X aria-hidden className="size-3.5 text-destructive" /> {text}
                        </li>
                      ))}
                      {denied.length > mostDenied && <li>+{denied.length - mostDenied} more</li>}
                    </ul>
                  </section>
                )}
              </div>
            )}
          </Card>
        )
      })}
      <Button variant="outline" className="self-start" onClick={() => open('teams')}>
        See who has which role
      </Button>
    </>
  )
}
