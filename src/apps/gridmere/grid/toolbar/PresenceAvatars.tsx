import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { PresenceUser } from '../useSheetPresence.ts'

const initialsOf = (name: string) =>
  name
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => [...word][0]?.toUpperCase())
    .join('')

interface PresenceAvatarsProps {
  users: readonly PresenceUser[]
  maxVisible?: number
}

/** Who else has this tab open. */
export function PresenceAvatars({ users, maxVisible = 4 }: PresenceAvatarsProps) {
  if (users.length === 0) return null
  const others = users.slice(maxVisible)
  const circle =
    'relative -ml-1.5 grid size-7 place-items-center overflow-hidden rounded-full font-medium text-2xs ring-2'
  return (
    <ul aria-label="Also here" className="flex shrink-0 items-center pl-1.5">
      {users.slice(0, maxVisible).map((user, index) => (
        <li key={user.userId} className="relative" style={{ zIndex: maxVisible - index }}>
          <Tooltip
            side="bottom"
            content={
              <>
                {user.displayName}
                {user.cellKey && <span className="block opacity-80">Editing a cell</span>}
              </>
            }
          >
            <span
              role="img"
              aria-label={user.displayName}
              className={`${circle} text-white`}
              style={{ background: user.color, '--tw-ring-color': user.color } as object}
            >
              {user.avatarUrl ? (
                <img
                  src={publicFileAddress(user.avatarUrl)}
                  alt=""
                  className="size-full object-cover"
                />
              ) : (
                initialsOf(user.displayName)
              )}
            </span>
          </Tooltip>
        </li>
      ))}
      {others.length > 0 && (
        <li>
          <Tooltip
            side="bottom"
            content={
              <>
                {others.length} more viewing
                {others.map(({ userId, displayName }) => (
                  <span key={userId} className="block opacity-80">
                    {displayName}
                  </span>
                ))}
              </>
            }
          >
            <span className={`${circle} bg-accent ring-card`}>+{others.length}</span>
          </Tooltip>
        </li>
      )}
    </ul>
  )
}
