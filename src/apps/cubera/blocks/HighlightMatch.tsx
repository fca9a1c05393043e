/** A label with the letters marked that were searched for. */
export function HighlightMatch({ text, query }: { text: string; query: string }) {
  if (!query.trim()) return text
  const literal = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  return text.split(new RegExp(`(${literal})`, 'gi')).map((part, i) =>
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
