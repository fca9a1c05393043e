/*
 * Shows the reactions on one mail as chips with a count, next to a picker with a few emojis. Chips
 * and picker go through the same toggle, which leaves the rules of adding and taking back to
 * toggleReaction. The list is this component's own state, so it is gone once the component
 * unmounts.
 */
import { SmilePlus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { type Reaction, toggleReaction } from './toggleReaction.ts'

/**
 * Each one is also its button's React key, so an emoji may stand here only once.
 */
const palette = ['👍', '❤️', '😊', '🎉', '🙏', '👀']

/** Marks for the reader alone, while the mail is open: nothing is sent or kept. */
export function MessageReactions() {
  const { t } = useMailLocale()
  const [reactions, setReactions] = useState<readonly Reaction[]>([])
  const [isOpen, setOpen] = useState(false)
  const toggle = (emoji: string) => {
    // The updater form works on the newest list, so that two quick presses don't overwrite one
    // another.
    setReactions((now) => toggleReaction(now, emoji))
    // Closes the picker after a choice; when it is closed already, this changes nothing.
    setOpen(false)
  }
  return (
    <span className="flex flex-wrap items-center gap-1">
      {reactions.map(({ emoji, count, reacted }) => (
        <button
          key={emoji}
          type="button"
          aria-pressed={reacted}
          aria-label={t('reactions.reactAria', { emoji })}
          onClick={() => toggle(emoji)}
          className={cn(
            'flex h-7 items-center gap-1 rounded-full border px-2 text-xs tabular-nums',
            reacted && 'border-primary bg-primary-tint text-primary',
          )}
        >
          {emoji} {count}
        </button>
      ))}
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        side="top"
        className="flex gap-0.5 p-1"
        trigger={
          <IconButton
            variant="ghost"
            size="icon-sm"
            icon={SmilePlus}
            label={t('reactions.addAria')}
          />
        }
      >
        {palette.map((emoji) => (
          <Button
            key={emoji}
            variant="ghost"
            size="icon-sm"
            aria-label={t('reactions.reactAria', { emoji })}
            onClick={() => toggle(emoji)}
          >
            {emoji}
          </Button>
        ))}
      </Popover>
    </span>
  )
}
