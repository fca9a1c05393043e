import { alignWords } from '../qa/alignWords.ts'
import type { Segment } from '../records/segments.ts'

/** Which word became which, as far as letters and places tell: what has no counterpart may have been forgotten. */
export function WordAlignment({
  source_text,
  target_text,
}: Pick<Segment, 'source_text' | 'target_text'>) {
  const links = alignWords(source_text.slice(0, 1000), target_text.slice(0, 1000))
  if (links.length === 0) return null
  return (
    <section>
      <h2 className="mb-1.5 font-medium">Word by word</h2>
      <dl className="flex flex-wrap gap-1">
        {links.map(({ sourceIndex, sourceWord, targetWord, confidence }) => (
          <div
            key={sourceIndex}
            className="rounded-sm border px-1.5 py-0.5 text-xs"
            style={{ opacity: 0.5 + confidence / 2 }}
          >
            <dt className="text-muted-foreground">{sourceWord}</dt>
            <dd>{targetWord ?? '—'}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
