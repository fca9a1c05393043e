/*
 * Offers the tags found in a source text as buttons and reports the pressed one through onUse.
 */
import { extractTags } from '#lib/localisation/tags.ts'

/** The tags and placeholders of a text; a press puts one where the cursor is. */
export function TagChips({ source, onUse }: { source: string; onUse: (tag: string) => void }) {
  // Repeats are dropped, as the text is also the React key; the order of first appearance stays.
  // {a}, {b}, {a} gives {a}, {b}.
  const tags = [...new Set(extractTags(source).map(({ text }) => text))]
  // Takes the heading away too when there is nothing to offer.
  if (tags.length === 0) return null
  return (
    <section>
      <h2 className="mb-1.5 flex items-center justify-between font-medium">
        Tags <kbd className="font-normal text-muted-foreground text-xs">Ctrl ,</kbd>
      </h2>
      <div className="flex flex-wrap gap-1">
        {tags.map((tag) => (
          <button
            key={tag}
            type="button"
            title="Put it in"
            onClick={() => onUse(tag)}
            className="max-w-full truncate rounded-sm bg-primary-tint px-1.5 py-0.5 font-mono text-primary text-xs"
          >
            {tag}
          </button>
        ))}
      </div>
    </section>
  )
}
