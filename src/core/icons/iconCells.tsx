/*
 * Draws the single cells of the emoji and icon grids, along with the text marking and the current
 * uploaded icon that go with them. Both buttons carry data-cell, the mark by which moveInGrid
 * finds its cells, so it has to stay on the button that takes the focus.
 */
import { cn } from '#core/ui/cn.ts'
import { CollectionIcon } from './CollectionIcon.tsx'
import { ownName } from './iconSearch.ts'
import { useSignedIconUrl } from './storedIcons.ts'

interface EmojiButtonProps {
  emoji: string
  /** What a screen reader calls it. */
  name?: string
  isSelected?: boolean
  onClick: () => void
}

export const EmojiButton = ({ emoji, name, isSelected, onClick }: EmojiButtonProps) => (
  <button
    type="button"
    data-cell
    aria-label={name ?? emoji}
    aria-pressed={Boolean(isSelected)}
    title={name}
    onClick={onClick}
    className={cn(
      'grid size-7 place-items-center rounded-md text-lg leading-none hover:bg-accent',
      isSelected && 'bg-accent ring-2 ring-ring',
    )}
  >
    {emoji}
  </button>
)

/** A text with the first place of what was searched marked in it. */
export function HighlightedText({ text, query }: { text: string; query: string }) {
  // Query " Out " in "home-outline" becomes "out", found at 5, and the mark covers 5 up to 8 in
  // the text's own case.
  const sought = query.trim().toLowerCase()
  const at = sought ? text.toLowerCase().indexOf(sought) : -1
  // A blank query or one that isn't found leaves the text unmarked.
  if (at < 0) return text
  const end = at + sought.length
  return (
    <>
      {text.slice(0, at)}
      <mark className="rounded-xs bg-primary-tint text-primary">{text.slice(at, end)}</mark>
      {text.slice(end)}
    </>
  )
}

interface IconGridButtonProps {
  icon: string
  onClick: () => void
  /** Opens its details, on a right click or Shift and Enter. */
  onPreview?: () => void
  color?: string
  searchQuery?: string
  /** Below the icon, as in a search. */
  showsName?: boolean
  isFocused?: boolean
  /**
   * Arrow keys pass over a disabled cell, as moveInGrid leaves those out.
   */
  disabled?: boolean
  /** In place of its name. */
  title?: string
}

/**
 * Some defaults are built from other props: a search that isn't blank shows the name, and
 * onPreview adds a hint to the title. Those props must stand earlier in the list, since a default
 * can only read what was taken out before it.
 */
export function IconGridButton({
  icon,
  onClick,
  onPreview,
  color,
  searchQuery = '',
  showsName = searchQuery.trim() !== '',
  isFocused,
  disabled,
  title = onPreview ? `${icon} (right-click for details)` : icon,
}: IconGridButtonProps) {
  return (
    <button
      type="button"
      data-cell
      aria-label={icon}
      title={title}
      disabled={disabled}
      onClick={onClick}
      onContextMenu={(event) => {
        // Without a preview the browser's own menu opens as usual.
        if (!onPreview) return
        event.preventDefault()
        onPreview()
      }}
      onKeyDown={(event) => {
        // Enter alone falls through and clicks the button. With Shift the default is stopped, or
        // the same key press would choose the icon as well.
        if (!onPreview || event.key !== 'Enter' || !event.shiftKey) return
        event.preventDefault()
        onPreview()
      }}
      className={cn(
        'flex flex-col items-center justify-center gap-1 rounded-md hover:bg-accent disabled:opacity-40',
        showsName ? 'h-14 w-full px-1' : 'size-10',
        isFocused && 'ring-2 ring-ring',
      )}
    >
      <CollectionIcon name={icon} style={{ color }} className="size-5" />
      {showsName && (
        <span className="w-full truncate text-center text-2xs text-muted-foreground">
          <HighlightedText text={ownName(icon)} query={searchQuery} />
        </span>
      )}
    </button>
  )
}

/** The uploaded icon that something has now. */
export function CurrentIconImage({ icon }: { icon: string }) {
  const url = useSignedIconUrl(icon)
  // No image is drawn until there is an address for it.
  return url && <img src={url} alt="Current icon" className="size-full object-contain" />
}
