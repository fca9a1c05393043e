import { Check, Circle } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeDate } from '#core/ui/dayText.ts'
import { reaches } from '#core/workspaces/workspaces.ts'
import { initials } from '#lib/text.ts'
import type { TeamMember } from '../records/teamMembers.ts'
import { permissions, roleLook } from './memberRoles.ts'

/** One member: what they have sent, and what their role lets them do. */
export function MemberDetailPanel({ member }: { member: TeamMember }) {
  const figures = [
    ['Sent', member.documents_sent],
    ['Completed', member.documents_completed],
  ] as const
  return (
    <aside className="flex flex-col gap-3">
      <Card className="flex flex-col gap-3">
        <div className="flex items-center gap-3">
          <span className="grid size-10 place-items-center rounded-full bg-primary-tint font-medium text-primary">
            {initials(member.display_name)}
          </span>
          <p className="min-w-0 flex-1 truncate font-semibold text-base">{member.display_name}</p>
        </div>
        <dl className="grid grid-cols-2 gap-2">
          {figures.map(([label, count]) => (
            <div key={label} className="rounded-md bg-muted px-3 py-2">
              <dt className="text-muted-foreground text-xs">{label}</dt>
              <dd className="font-semibold text-lg tabular-nums">{count}</dd>
            </div>
          ))}
        </dl>
        <p className="text-muted-foreground text-xs">Member since {writeDate(member.created_at)}</p>
      </Card>
      <Card className="flex flex-col gap-2">
        <h3 className="font-medium">Permissions</h3>
        <p className="text-muted-foreground">{roleLook(member.role).description}</p>
        <ul className="mt-1 flex flex-col gap-1.5">
          {permissions.map(([text, least]) => {
            const may = reaches(member.role, least)
            const Icon = may ? Check : Circle
            return (
              <li
                key={text}
                className={cn('flex items-start gap-2', !may && 'text-muted-foreground')}
              >
                <Icon
                  aria-label={may ? 'Yes' : 'No'}
                  className={cn('mt-0.5 size-4 shrink-0', may ? 'text-success' : 'p-1')}
                />
                {text}
              </li>
            )
          })}
        </ul>
      </Card>
    </aside>
  )
}
