/*
 * Shows a quoted passage as a button that opens its record in the frame. The kind of the source
 * picks both the icon and the place.
 */
import { BookMarked, FileText, Gavel } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { NamedSource } from './ask.ts'

/**
 * The places are keys from the app's `views.ts` and must change with them. A document with record
 * `a1` opens `editor/a1`.
 */
const kinds = {
  precedent: { icon: Gavel, place: 'precedents' },
  citation: { icon: BookMarked, place: 'citations' },
  document: { icon: FileText, place: 'editor' },
} as const

/** A passage with where it stands; a press opens that. */
export function SourceLink({ source, quote }: { source: NamedSource; quote: string }) {
  const { open } = useFrame()
  const { icon: Icon, place } = kinds[source.kind]
  return (
    <button
      type="button"
      onClick={() => open(`${place}/${source.record}`)}
      className="flex w-full gap-2 rounded-md border bg-card px-3 py-2 text-left text-xs hover:bg-accent"
    >
      <Icon aria-hidden className="mt-0.5 size-3.5 shrink-0 text-primary" />
      <span className="min-w-0">
        <span className="block font-medium">{source.title}</span>
        <q className="text-muted-foreground">{quote}</q>
      </span>
    </button>
  )
}
