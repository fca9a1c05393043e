/*
 * Shows the people present as a row of overlapping circles, with a count for those beyond the
 * limit. Each circle holds a picture or, without one, the first two letters of the name, and "?"
 * where the name is empty.
 */
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import type { Present } from '#core/talk/presence.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'

interface ProjectPresenceAvatarsProps {
  users: readonly Present[]
  maxVisible?: number
}

/**
 * Shared by the faces and the count, so that both have the same size and overlap.
 */
const circle =
  '-ml-1.5 first:ml-0 grid size-6 place-items-center overflow-hidden rounded-full font-medium text-2xs ring-2 ring-background'

/** Who else has the project open. */
export function ProjectPresenceAvatars({ users, maxVisible = 4 }: ProjectPresenceAvatarsProps) {
  if (users.length === 0) return null
  // Six people with a limit of four leave 2, shown as "+2"; with three it is -1, and the count
  // stays away.
  const rest = users.length - maxVisible
  return (
    <section aria-label="Here at the moment" className="mr-1 flex items-center">
      {users.slice(0, maxVisible).map(({ userId, displayName, avatarUrl, color }) => (
        <Tooltip key={userId} delay={200} content={`${displayName || 'Anonymous'} — online`}>
          <span
            role="img"
            aria-label={displayName || 'Anonymous'}
            className={`${circle} text-white`}
            style={{ background: color }}
          >
            {avatarUrl ? (
              <img src={publicFileAddress(avatarUrl)} alt="" className="size-full object-cover" />
            ) : (
              displayName.slice(0, 2).toUpperCase() || '?'
            )}
          </span>
        </Tooltip>
      ))}
      {rest > 0 && (
        <Tooltip delay={200} content={`${rest} more user${rest > 1 ? 's' : ''} online`}>
          <span className={`${circle} bg-accent text-muted-foreground`}>+{rest}</span>
        </Tooltip>
      )}
    </section>
  )
}
