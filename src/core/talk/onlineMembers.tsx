import { useEffect, useSyncExternalStore } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { usePresence } from './presence.ts'

const nothing = {}
let online: ReadonlySet<string> = new Set()
const listeners = new Set<() => void>()

function tell(next: ReadonlySet<string>) {
  online = next
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Tells the workspace's members that this one is here. Guests neither tell nor hear it. */
export function ToldOnline() {
  const { currentWorkspace } = useWorkspace()
  const isMember = reaches(currentWorkspace?.role, 'viewer')
  const { people } = usePresence('members-', isMember ? currentWorkspace?.id : null, nothing)
  useEffect(() => tell(new Set(people.map(({ userId }) => userId))), [people])
  return null
}

/** A dot at the lower right of somebody's picture: whether they are here now. It stands inside of what holds the picture. */
export function OnlineDot({
  userId,
  labels: [here, away] = ['Online', 'Offline'],
}: {
  userId: string
  labels?: readonly [here: string, away: string]
}) {
  const isOnline = useSyncExternalStore(subscribe, () => online).has(userId)
  const label = isOnline ? here : away
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={cn(
        'absolute -end-0.5 -bottom-0.5 size-2.5 rounded-full ring-2 ring-card',
        isOnline ? 'bg-success' : 'bg-muted-foreground',
      )}
    />
  )
}
