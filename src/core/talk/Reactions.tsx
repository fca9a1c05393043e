import { SmilePlus } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'

const offered = ['👍', '❤️', '🎉', '😄', '👀', '🙏']

interface ReactionsProps {
  given?: Readonly<Record<string, readonly string[]>>
  onReact: (emoji: string) => unknown
}

/** What people answer without words. A press gives the same emoji, or takes it back. */
export function Reactions({ given = {}, onReact }: ReactionsProps) {
  const userId = useAuth().user?.id ?? ''
  const [isOpen, setOpen] = useState(false)
  return (
    <div className="mt-1 flex flex-wrap items-center gap-1">
      {Object.entries(given).map(([emoji, people]) => (
        <button
          key={emoji}
          type="button"
          aria-pressed={people.includes(userId)}
          aria-label={`${emoji} ${people.length}`}
          onClick={() => onReact(emoji)}
          className={cn(
            'flex h-6 items-center gap-1 rounded-full border px-2 text-xs tabular-nums hover:border-input',
            people.includes(userId) && 'border-primary bg-primary-tint text-primary',
          )}
        >
          {emoji} {people.length}
        </button>
      ))}
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        side="top"
        className="flex w-auto gap-0.5 p-1"
        trigger={
          <IconButton
            icon={SmilePlus}
            size="icon-sm"
            label="React"
            className={cn(
              'text-muted-foreground',
              !isOpen && 'not-group-hover/comment:out-of-sight',
            )}
          />
        }
      >
        {offered.map((emoji) => (
          <button
            key={emoji}
            type="button"
            aria-label={`React with ${emoji}`}
            onClick={() => {
              setOpen(false)
              onReact(emoji)
            }}
            className="grid size-8 place-items-center rounded-md text-base hover:bg-accent"
          >
            {emoji}
          </button>
        ))}
      </Popover>
    </div>
  )
}
