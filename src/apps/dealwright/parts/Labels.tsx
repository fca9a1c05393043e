/*
 * Renders label keys as coloured chips, looking up their text and colour in a map built once when
 * the module loads.
 */
import { dealLabels } from '#lib/deals/board.ts'
import { capitalize } from '#lib/text.ts'

const looks = new Map<string, { label: string; color: string }>(
  dealLabels.map((each) => [each.key, each]),
)

export const Labels = ({ labels }: { labels: readonly string[] }) => (
  <span className="inline-flex flex-wrap gap-1">
    {labels.map((label) => {
      // A key that isn't in the map still gets a chip, in the muted colour and with the key itself
      // capitalized as text.
      const color = looks.get(label)?.color ?? 'var(--muted-foreground)'
      return (
        <span
          key={label}
          className="rounded-sm px-1.5 py-0.5 font-medium text-2xs"
          style={{ background: `color-mix(in oklab, ${color} 16%, var(--card))` }}
        >
          {looks.get(label)?.label ?? capitalize(label)}
        </span>
      )
    })}
  </span>
)
