/**
 * Shows a row of emoji buttons and one for confetti, and only reports what was pressed. The emojis
 * serve as keys too, so none may appear twice.
 */
const emojis = ['👍', '❤️', '😂', '🎉', '👏', '🤔']

interface ReactionBarProps {
  onReact: (emoji: string, x: number, y: number) => void
  onConfetti: () => void
}

/** A word of praise for everybody who looks at the board. */
export const ReactionBar = ({ onReact, onConfetti }: ReactionBarProps) => (
  <div
    role="toolbar"
    aria-label="Reactions"
    className="absolute bottom-18 left-1/2 z-20 flex -translate-x-1/2 animate-rise items-center gap-0.5 rounded-full border bg-popover p-1 shadow-popover"
  >
    {emojis.map((emoji) => (
      <button
        key={emoji}
        type="button"
        title={emoji}
        className="size-9 rounded-full text-xl hover:bg-accent"
        onClick={({ currentTarget }) => {
          // The middle of the button's upper edge, measured in the window and not on the board:
          // left 100 and width 36 give x 118.
          const { left, width, top } = currentTarget.getBoundingClientRect()
          onReact(emoji, left + width / 2, top)
        }}
      >
        {emoji}
      </button>
    ))}
    <span className="mx-1 h-5 w-px bg-border" />
    <button
      type="button"
      title="🎊 Celebrate!"
      className="size-9 rounded-full text-xl hover:bg-accent"
      onClick={onConfetti}
    >
      🎊
    </button>
  </div>
)
