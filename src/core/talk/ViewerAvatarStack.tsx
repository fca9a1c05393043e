import { Eye } from 'lucide-react'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { Present } from './presence.ts'

interface ViewerAvatarStackProps {
  viewers: readonly Present<{ isEditing?: boolean; currentPage?: number }>[]
  /** Left out of the row. */
  currentUserId?: string
  /** Those who have just come in, marked for a moment. */
  arrivals?: ReadonlySet<string>
  max?: number
  size?: 'md' | 'sm'
}

/** Who else has this open. */
export function ViewerAvatarStack({
  viewers,
  currentUserId,
  arrivals,
  max = 5,
  size = 'md',
}: ViewerAvatarStackProps) {
  const others = viewers.filter(({ userId }) => userId !== currentUserId)
  if (others.length === 0) return null
  const circle = cn(
    'relative grid shrink-0 place-items-center rounded-full font-medium ring-2 ring-card',
    size === 'sm' ? 'size-6 text-2xs' : 'size-8 text-xs',
  )
  return (
    <ul
      aria-label="Open at the moment"
      className="flex shrink-0 items-center text-muted-foreground text-xs"
    >
      <li className="mr-3.5 flex items-center gap-1 tabular-nums">
        <Eye aria-hidden className="size-3.5" /> {others.length}
      </li>
      {others.slice(0, max).map(({ userId, displayName, avatarUrl, color, ...facts }, i) => (
        // The earlier ones lie above, so that the sign of editing stays in view.
        <li key={userId} className="relative -ml-1.5" style={{ zIndex: max - i }}>
          <Tooltip
            content={
              <>
                {displayName}
                {facts.isEditing && ' • editing'}
                {facts.currentPage && ` • p.${facts.currentPage}`}
              </>
            }
          >
            <span
              role="img"
              aria-label={displayName}
              className={cn(circle, arrivals?.has(userId) && 'animate-pop ring-success')}
              style={{ background: color }}
            >
              {avatarUrl ? (
                <img
                  src={publicFileAddress(avatarUrl)}
                  alt=""
                  className="size-full rounded-full object-cover"
                />
              ) : (
                <span className="text-white">{[...displayName][0]?.toUpperCase()}</span>
              )}
              {facts.isEditing && (
                <span className="absolute -right-0.5 -bottom-0.5 size-2 animate-pulse rounded-full bg-success ring-2 ring-card" />
              )}
            </span>
          </Tooltip>
        </li>
      ))}
      {others.length > max && (
        <li className={cn(circle, '-ml-1.5 bg-accent')}>+{others.length - max}</li>
      )}
    </ul>
  )
}
