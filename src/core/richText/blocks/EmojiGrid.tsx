import { emojis } from '#core/icons/emojis.ts'

interface EmojiGridProps {
  onSelect: (emoji: string) => void
}

/** Acts on the press, before the editor can move its selection; and on Enter. */
export const EmojiGrid = ({ onSelect }: EmojiGridProps) => (
  <div className="grid grid-cols-10">
    {emojis.map(([emoji]) => (
      <button
        key={emoji}
        type="button"
        aria-label={`Insert ${emoji}`}
        onMouseDown={(event) => {
          event.preventDefault()
          onSelect(emoji)
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== ' ') return
          event.preventDefault()
          onSelect(emoji)
        }}
        className="grid aspect-square max-h-10 place-items-center rounded-md text-xl hover:bg-accent"
      >
        {emoji}
      </button>
    ))}
  </div>
)
