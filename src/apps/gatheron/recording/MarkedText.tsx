interface MarkedTextProps {
  text: string
  query: string
}

/** A text in which all that was looked for is marked. */
export function MarkedText({ text, query }: MarkedTextProps) {
  const sought = query.trim()
  if (!sought) return text
  const parts = text.split(new RegExp(`(${sought.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')})`, 'gi'))
  return parts.map((part, i) =>
    i % 2 === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place.
      <mark key={i} className="rounded-sm bg-warning-tint text-foreground">
        {part}
      </mark>
    ) : (
      part
    ),
  )
}
