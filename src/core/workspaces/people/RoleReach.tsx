import { AppIcon } from '#core/apps/AppIcon.tsx'
import { type MemberRole, reachOf } from './memberRoles.ts'

interface RoleReachProps {
  role: MemberRole
  /** The app that is asked about: it stands first. */
  app?: string
}

/** What a role in the workspace opens, app by app: a place there is one in all of them. */
export function RoleReach({ role, app }: RoleReachProps) {
  return (
    <ul aria-label="What this opens" className="flex flex-col gap-1.5">
      {reachOf(role, app).map(({ id, title, line }) => (
        <li key={id} className="flex items-start gap-2">
          <AppIcon appId={id} className={line ? 'size-4' : 'size-4 opacity-40 grayscale'} />
          <span className="w-20 shrink-0 text-foreground">{title}</span>
          <span>{line ?? 'Nothing'}</span>
        </li>
      ))}
    </ul>
  )
}
