import { type ReactElement, useState } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { readList } from '#lib/read.ts'
import { type Emoji, emojiCategories, findEmojis } from './emojiCategories.ts'

const key = 'orvane-recent-emojis'
const mostRecent = 8
const readRecent = () =>
  readList(readStored(key)).filter((emoji): emoji is string => typeof emoji === 'string')

interface SectionEmojiPickerProps {
  currentEmoji: string | undefined
  /** Given nothing when the emoji is to go. */
  onSelect: (emoji: string | undefined) => void
  trigger: ReactElement
  side?: 'top' | 'right' | 'bottom' | 'left'
  align?: 'start' | 'center' | 'end'
}

export function SectionEmojiPicker({
  currentEmoji,
  onSelect,
  trigger,
  side = 'bottom',
  align = 'start',
}: SectionEmojiPickerProps) {
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const [recent, setRecent] = useState(readRecent)
  const close = () => {
    setOpen(false)
    setSearch('')
  }
  const choose = (emoji: string) => {
    const next = [emoji, ...recent.filter((each) => each !== emoji)].slice(0, mostRecent)
    setRecent(next)
    try {
      localStorage.setItem(key, JSON.stringify(next))
    } catch {
      // The list is a convenience.
    }
    onSelect(emoji)
    close()
  }
  const found = findEmojis(search)
  const recentEmojis = recent.map((emoji) => ({ emoji, words: emoji }))
  return (
    <Popover
      isSticky
      initialFocus={false}
      open={open}
      onOpenChange={setOpen}
      trigger={trigger}
      side={side}
      align={align}
      className="w-74 p-2"
    >
      <div className="flex gap-1">
        <SearchField
          value={search}
          onValueChange={setSearch}
          label="Search emojis..."
          className="w-auto min-w-0 flex-1"
        />
        {currentEmoji && (
          <Button
            variant="ghost"
            onClick={() => {
              onSelect(undefined)
              close()
            }}
          >
            Remove icon
          </Button>
        )}
      </div>
      <div className="mt-2 max-h-60 overflow-y-auto">
        {search.trim() ? (
          found.length > 0 ? (
            <EmojiGrid title="Search Results" emojis={found} onChoose={choose} />
          ) : (
            <p className="py-6 text-center text-muted-foreground">No emojis found</p>
          )
        ) : (
          <>
            {recent.length > 0 && (
              <EmojiGrid title="Recently Used" emojis={recentEmojis} onChoose={choose} />
            )}
            {emojiCategories.map(({ name, emojis }) => (
              <EmojiGrid key={name} title={name} emojis={emojis} onChoose={choose} />
            ))}
          </>
        )}
      </div>
    </Popover>
  )
}

interface EmojiGridProps {
  title: string
  emojis: readonly Emoji[]
  onChoose: (emoji: string) => void
}

const EmojiGrid = ({ title, emojis, onChoose }: EmojiGridProps) => (
  <section className="not-first:mt-2">
    <h3 className="px-1 text-muted-foreground text-xs">{title}</h3>
    <div className="grid grid-cols-8">
      {emojis.map(({ emoji, words }) => (
        <button
          key={emoji}
          type="button"
          aria-label={words}
          title={words}
          onClick={() => onChoose(emoji)}
          className="grid aspect-square place-items-center rounded-md text-lg hover:bg-accent"
        >
          {emoji}
        </button>
      ))}
    </div>
  </section>
)
