import { ChevronLeft, Flashlight, Link2, Play, Smile, WandSparkles } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Present } from '#core/talk/presence.ts'
import { ViewerAvatarStack } from '#core/talk/ViewerAvatarStack.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { ShareBoardDialog } from '../sharing/ShareBoardDialog.tsx'
import type { BoardLight } from './BoardScreen.tsx'
import { BoardSettingsPopover } from './BoardSettingsPopover.tsx'
import { useBoard } from './boardContext.ts'
import { fileCommands } from './useBoardCommands.ts'

interface BoardHeaderProps {
  people: readonly Present[]
  light: BoardLight
  onLight: (light: BoardLight) => void
  isReacting: boolean
  onReacting: (isReacting: boolean) => void
  onPresent: () => void
}

/** What the board is called, who is here, and where it goes from here. */
export function BoardHeader({
  people,
  light,
  onLight,
  isReacting,
  onReacting,
  onPresent,
}: BoardHeaderProps) {
  const { open } = useFrame()
  const board = useBoard()
  const { board: row, canEdit, changeBoard, userId } = board.lists()
  const [isShared, setShared] = useState(false)
  const toggle = (kind: NonNullable<BoardLight>) => () => onLight(light === kind ? undefined : kind)
  const pressed = (isOn: boolean) => ({
    'aria-pressed': isOn,
    // A phone has room for what is needed there; the search has the others.
    className: cn('max-sm:hidden', isOn && 'bg-primary-tint text-primary'),
  })
  return (
    <header className="flex h-12 shrink-0 items-center gap-1.5 border-b px-3">
      <IconButton
        icon={ChevronLeft}
        label="All boards"
        size="icon-sm"
        onClick={() => open('boards')}
      />
      <BoardTitle
        title={row.title}
        onChange={
          canEdit ? (title) => title.trim() && changeBoard({ title: title.trim() }) : undefined
        }
      />
      <span className="flex-1" />
      <ViewerAvatarStack viewers={people} currentUserId={userId} size="sm" />
      <IconButton
        icon={WandSparkles}
        label="Laser pointer (K)"
        {...pressed(light === 'laser')}
        onClick={toggle('laser')}
      />
      <IconButton
        icon={Flashlight}
        label="Spotlight"
        {...pressed(light === 'spotlight')}
        onClick={toggle('spotlight')}
      />
      <IconButton
        icon={Smile}
        label="React"
        {...pressed(isReacting)}
        onClick={() => onReacting(!isReacting)}
      />
      <BoardSettingsPopover />
      <CommandMenu commands={fileCommands(board)} label="More" />
      {canEdit && (
        <Button variant="outline" size="sm" onClick={() => setShared(true)}>
          <Link2 aria-hidden /> <span className="max-sm:sr-only">Share</span>
        </Button>
      )}
      <Button size="sm" onClick={onPresent}>
        <Play aria-hidden /> <span className="max-sm:sr-only">Present</span>
      </Button>
      {isShared && (
        <ShareBoardDialog
          board={row}
          onChange={(change) => changeBoard(change)}
          onClose={() => setShared(false)}
        />
      )}
    </header>
  )
}

function BoardTitle({ title, onChange }: { title: string; onChange?: (title: string) => void }) {
  const draft = useDraft(title, (text) => onChange?.(text))
  if (!onChange) return <h1 className="truncate font-semibold">{title}</h1>
  return (
    <input
      aria-label="Title of the board"
      maxLength={300}
      {...draft}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      className="field-sizing-content min-w-20 max-w-[50%] truncate rounded-md bg-transparent px-1.5 py-1 font-semibold outline-none hover:bg-accent focus:bg-accent"
    />
  )
}
