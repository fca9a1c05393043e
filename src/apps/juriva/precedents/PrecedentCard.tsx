/*
 * Draws one precedent as the content of a card, with a button that bookmarks it. The button writes
 * to the shared records and keeps no state of its own, so the star changes once the new
 * `precedent` comes in as a prop. Whoever can't edit sees the star but can't press it.
 */
import { Star } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { practiceLabel } from '#lib/legal/practice.ts'
import { type LegalPrecedent, precedents } from './precedents.ts'

interface PrecedentCardProps {
  precedent: LegalPrecedent
  canEdit: boolean
}

export function PrecedentCard({ precedent, canEdit }: PrecedentCardProps) {
  // Without a court the line under the name is the citation alone, with no dot left over. An entry
  // that has no `starred` counts as not bookmarked.
  const { id, case_name, citation, court, practice_area, summary, starred = false } = precedent
  // A relevance of 0 is shown, since only undefined hides it; an applied count of 0 is hidden.
  const { key_principles = [], relevance_score, applied_count = 0 } = precedent
  return (
    <>
      <div className="flex items-start gap-2">
        <button
          type="button"
          disabled={!canEdit}
          aria-pressed={starred}
          aria-label={`Bookmark ${case_name}`}
          // Above the press that opens the card.
          className="finger-room relative z-10 -mt-0.5 -ml-1 grid size-6 shrink-0 place-items-center rounded-sm"
          onClick={() => void precedents.update({ id, starred: !starred } as never)}
        >
          <Star
            aria-hidden
            className={cn(
              'size-4',
              starred ? 'fill-warning text-warning' : 'text-muted-foreground',
            )}
          />
        </button>
        <div className="min-w-0">
          <h2 className="font-semibold">{case_name}</h2>
          <p className="text-muted-foreground text-xs">
            {[citation, court].filter(Boolean).join(' · ')}
          </p>
        </div>
      </div>
      {summary && <p className="line-clamp-3">{summary}</p>}
      <p className="text-muted-foreground text-xs">{key_principles.join(' · ')}</p>
      <div className="mt-auto flex flex-wrap items-center gap-2 text-muted-foreground text-xs">
        <Badge tone="primary">{practiceLabel(practice_area)}</Badge>
        {relevance_score !== undefined && <span>Relevance {relevance_score}</span>}
        {applied_count > 0 && <span>Applied {applied_count}×</span>}
      </div>
    </>
  )
}
