import { type ReactElement, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { emojis } from './emojis.ts'

interface IconChoiceProps {
  icon: string | null
  onChoose: (icon: string | null) => void
}

/** One sign of any kind: an emoji that isn't in the list can be typed or pasted. */
const typedEmoji = (text: string) =>
  /^\p{Extended_Pictographic}/u.test(text)
    ? [...new Intl.Segmenter().segment(text)][0]?.segment
    : undefined

/** Emojis to choose from, for a popover. */
export function IconChoice({ icon, onChoose }: IconChoiceProps) {
  const [search, setSearch] = useState('')
  const sought = search.trim().toLowerCase()
  const own = typedEmoji(search.trim())
  const found = own ? [[own, 'typed']] : emojis.filter(([, words]) => words.includes(sought))
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-1">
        <SearchField
          autoFocus
          value={search}
          onValueChange={setSearch}
          label="Search icons"
          className="w-auto flex-1"
        />
        {icon && (
          <Button variant="ghost" onClick={() => onChoose(null)}>
            Remove
          </Button>
        )}
      </div>
      <div className="grid max-h-56 grid-cols-8 overflow-y-auto">
        {found.map(([emoji, words]) => (
          <button
            key={emoji}
            type="button"
            aria-label={words}
            onClick={() => onChoose(emoji!)}
            className="grid aspect-square place-items-center rounded-md text-xl hover:bg-accent"
          >
            {emoji}
          </button>
        ))}
      </div>
      {found.length === 0 && (
        <p className="pb-1 text-center text-muted-foreground">Nothing found. Paste any emoji.</p>
      )}
    </div>
  )
}

interface IconPickerProps {
  icon: string | null
  onChange: (icon: string | null) => unknown
  trigger: ReactElement
}

export function IconPicker({ icon, onChange, trigger }: IconPickerProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover open={open} onOpenChange={setOpen} trigger={trigger} className="w-74 p-2">
      <IconChoice
        icon={icon}
        onChoose={(next) => {
          setOpen(false)
          void onChange(next)
        }}
      />
    </Popover>
  )
}
