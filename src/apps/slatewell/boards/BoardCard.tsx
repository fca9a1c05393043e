/*
 * Draws one board of a list as a card: the picture on top, below it the title, the maker and the
 * time of the last change. The picture part stays empty until `useNear` reports the card as near,
 * so that a long list does not load everything at once. A stored thumbnail goes first; without
 * one, `BoardPreview` draws the board from its elements.
 */
import { Globe } from 'lucide-react'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useNear } from '#core/ui/useNear.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { cssColor } from '../elements/colors.ts'
import type { Board } from '../records/boards.ts'
import { BoardPreview } from './BoardPreview.tsx'

interface BoardCardProps {
  board: Board
  madeBy: string
  /**
   * The title's button spreads over the whole card through its `after:` layer, so a click beside
   * the title opens the board too. The menu needs its `z-10` to stay above that layer.
   */
  onOpen: () => void
  /**
   * An empty list leaves out the menu button.
   */
  commands: readonly Command[]
}

/**
 * Used for the box and for the preview within it, which must agree.
 */
const pictureHeight = 144

/** A board in the list, with its picture. */
export function BoardCard({ board, madeBy, onOpen, commands }: BoardCardProps) {
  const { title, thumbnail, background, is_public, updated_at } = board
  const [place, isNear] = useNear()
  return (
    <Card interactive className="relative flex h-full flex-col overflow-hidden p-0">
      <div
        ref={place}
        className="border-b bg-muted/50"
        style={{ height: pictureHeight, background: cssColor(background, '') || undefined }}
      >
        {isNear &&
          (thumbnail ? (
            <Thumbnail address={thumbnail} />
          ) : (
            <BoardPreview board={board} height={pictureHeight} />
          ))}
      </div>
      <div className="flex items-start gap-2 p-3">
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={onOpen}
            className="block max-w-full truncate text-left font-medium after:absolute after:inset-0"
          >
            {title}
          </button>
          <p className="mt-0.5 flex items-center gap-1 truncate text-muted-foreground text-xs">
            {is_public && (
              <Globe aria-label="Anyone with the link can see it" className="size-3 shrink-0" />
            )}
            <span className="truncate">
              {madeBy} · {timeAgo(updated_at, new Date())}
            </span>
          </p>
        </div>
        {commands.length > 0 && (
          <CommandMenu commands={commands} label={`More for ${title}`} className="relative z-10" />
        )}
      </div>
    </Card>
  )
}

function Thumbnail({ address }: { address: string }) {
  const { url } = useMemberPicture(address)
  // Nothing is drawn until there is a `url`; the box around it has a fixed height, so the list
  // does not jump.
  return url ? <img src={url} alt="" className="size-full object-contain" /> : null
}
