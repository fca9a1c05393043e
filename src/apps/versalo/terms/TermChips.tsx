/*
 * Turns the matches found in a text into one chip per glossary term, with the details in a
 * tooltip. Matches are first reduced to distinct terms, then sorted so that forbidden ones come
 * last, and the heading counts what is left. Pressing a chip hands the translation to onUse,
 * except for forbidden terms.
 */
import { TriangleAlert } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { TermMatch } from './findTerms.ts'

/** The terms in a text; a press puts the translation of one where the cursor is. */
export function TermChips({
  matches,
  onUse,
}: {
  matches: readonly TermMatch[]
  /**
   * May be left out: the chips are still shown, but pressing them does nothing.
   */
  onUse?: (text: string) => void
}) {
  // A term that stands in the text several times gets one chip. The map keeps the place of its
  // first match, so matches of A, B, A, C give A, B, C.
  const terms = [...new Map(matches.map(({ term }) => [term.id, term])).values()]
  if (terms.length === 0) return null
  // False counts as 0 and true as 1, and equal terms keep their order: with B forbidden, A, B, C
  // become A, C, B.
  const sorted = terms.toSorted((a, b) => Number(a.is_forbidden) - Number(b.is_forbidden))
  return (
    <section>
      <h2 className="mb-1.5 flex items-center gap-1.5 font-medium">
        Glossary Terms <Badge>{terms.length}</Badge>
      </h2>
      <div className="flex flex-wrap gap-1">
        {sorted.map((term) => (
          <Tooltip
            key={term.id}
            content={
              <span className="flex max-w-60 flex-col gap-1">
                <span>
                  {term.is_forbidden
                    ? '⚠️ Forbidden term — do not use'
                    : `${term.source_term} → ${term.target_term}`}
                </span>
                {term.definition && <span>{term.definition}</span>}
                {term.context_example && <span>"{term.context_example}"</span>}
                {term.category && <span>{term.category}</span>}
              </span>
            }
          >
            <button
              type="button"
              onClick={() => !term.is_forbidden && onUse?.(term.target_term)}
              className={cn(
                'inline-flex items-center gap-1 rounded-sm px-1.5 py-0.5 text-left text-xs',
                term.is_forbidden
                  ? 'bg-destructive-tint text-destructive'
                  : 'bg-success-tint text-success',
              )}
            >
              {term.is_forbidden && <TriangleAlert aria-hidden className="size-3" />}
              {term.source_term}
              {!term.is_forbidden && ` → ${term.target_term}`}
              {term.part_of_speech && <span className="opacity-70">({term.part_of_speech})</span>}
            </button>
          </Tooltip>
        ))}
      </div>
    </section>
  )
}
