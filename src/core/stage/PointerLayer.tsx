import { Eye, X } from 'lucide-react'
import { motion } from 'motion/react'
import type { Present } from '#core/talk/presence.ts'
import { LaserPointerTrail } from './LaserPointerTrail.tsx'
import type { StageView } from './stageView.ts'
import type { Pointers } from './usePointers.ts'
import { useValue } from './value.ts'
import { toScreen } from './view.ts'

interface PointerLayerProps {
  pointers: Pointers
  people: readonly Present[]
  view: StageView
  followingUserId?: string
  onFollowUser: (userId: string | undefined) => void
}

/** Where the others point, and whom the reader follows. */
export function PointerLayer({
  pointers,
  people,
  view,
  followingUserId,
  onFollowUser,
}: PointerLayerProps) {
  const others = useValue(pointers.others)
  const reactions = useValue(pointers.reactions)
  const now = useValue(view)
  const followed = people.find(({ userId }) => userId === followingUserId)
  return (
    <div className="pointer-events-none absolute inset-0 z-20 overflow-hidden">
      {people.map(({ userId, displayName, color }) => {
        const pointer = others.get(userId)
        if (!pointer) return null
        const { x, y } = toScreen(now, pointer)
        const isFollowed = userId === followingUserId
        return (
          <div
            key={userId}
            className="presence-cursor absolute top-0 left-0"
            style={{ transform: `translate(${x - 1}px, ${y - 1}px)` }}
          >
            {pointer.mode !== 'laser' && (
              <svg aria-hidden width="18" height="20" viewBox="0 0 18 20">
                <path
                  d="M1 1 L16 9.5 L9 11.5 L5.5 18 Z"
                  style={{ fill: color }}
                  stroke="white"
                  strokeWidth="1.2"
                  strokeLinejoin="round"
                />
              </svg>
            )}
            {pointer.chatMessage ? (
              <span
                className="absolute top-4 left-4 max-w-60 rounded-xl rounded-tl-none px-2.5 py-1 text-white [overflow-wrap:anywhere]"
                style={{ background: color, width: 'max-content' }}
              >
                {pointer.chatMessage}
              </span>
            ) : (
              <button
                type="button"
                tabIndex={-1}
                title={`${isFollowed ? 'Stop following' : 'Follow'} ${displayName}`}
                className="pointer-events-auto absolute top-4 left-3 flex items-center gap-1 whitespace-nowrap rounded px-1.5 py-px text-2xs text-white"
                style={{ background: color }}
                onClick={() => onFollowUser(isFollowed ? undefined : userId)}
              >
                {isFollowed && <Eye aria-hidden className="size-3" />}
                {displayName}
              </button>
            )}
          </div>
        )
      })}
      {people.map(({ userId }) => {
        const pointer = others.get(userId)
        return pointer?.mode === 'laser' ? (
          <LaserPointerTrail key={userId} active at={toScreen(now, pointer)} />
        ) : null
      })}
      {reactions.map(({ id, emoji, x, y }) => {
        const at = toScreen(now, { x, y })
        return (
          <motion.span
            key={id}
            className="absolute text-4xl"
            style={{ left: at.x, top: at.y }}
            initial={{ y: 0, scale: 0.5, opacity: 1 }}
            animate={{ y: -120, scale: 1.4, opacity: 0 }}
            transition={{ duration: 1.8, ease: 'easeOut' }}
          >
            {emoji}
          </motion.span>
        )
      })}
      {followed && (
        <div
          className="pointer-events-auto absolute top-3 left-1/2 flex -translate-x-1/2 items-center gap-1.5 rounded-full border bg-popover py-1 pr-1 pl-3 text-xs shadow-popover"
          style={{ borderColor: followed.color }}
        >
          <Eye aria-hidden className="size-3.5" style={{ color: followed.color }} />
          Following {followed.displayName}
          <button
            type="button"
            aria-label="Stop following"
            className="rounded-full p-1 hover:bg-accent"
            onClick={() => onFollowUser(undefined)}
          >
            <X aria-hidden className="size-3" />
          </button>
        </div>
      )}
    </div>
  )
}
