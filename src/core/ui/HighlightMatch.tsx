interface HighlightMatchProps {
  text: string
  query: string
  /** In a short line, one mark says why it was found. */
  isOnce?: boolean
}

/** A text with the letters marked that were searched for. */
export function HighlightMatch({ text, query, isOnce }: HighlightMatchProps) {
  if (!query.trim()) return text
  const literal = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  const all = text.split(new RegExp(`(${literal})`, 'gi'))
  const parts = isOnce ? [...all.slice(0, 2), all.slice(2).join('')] : all
  return parts.map((part, i) =>
    i % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts have no names and keep no state.
      <mark key={i} className="rounded-sm bg-warning-tint text-foreground">
        {part}
      </mark>
    ) : (
      part
    ),
  )
}
