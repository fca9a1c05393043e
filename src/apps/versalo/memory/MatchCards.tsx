/*
 * Shows the remembered translations that resemble the current sentence, as cards that can be
 * applied with a click. Each card offers the stored translation and, for an inexact match, a
 * repaired one if words could be swapped in. Both go through the same callback, which receives the
 * chosen text along with its match. Nothing is sorted here: the numbers and the highlight rely on
 * the order in which the matches come.
 */
import { Star } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { repairFuzzyMatch, type TmMatch } from './matches.ts'

/**
 * The text passed on may be the repaired one, so it can differ from the target text of the match
 * that goes with it.
 */
interface MatchCardsProps {
  matches: readonly TmMatch[]
  source: string
  /** False for those who only read. */
  canApply: boolean
  onApply: (text: string, match: TmMatch) => void
}

/**
 * The bands are tested from the top, so each needs only its lower bound: 100 and more, 85 to 99,
 * 75 to 84, and the rest.
 */
export const percentColor = (percent: number) =>
  percent >= 100
    ? 'text-success'
    : percent >= 85
      ? 'text-primary'
      : percent >= 75
        ? 'text-warning'
        : 'text-muted-foreground'

/** How similar sentences were translated before, best first. */
export function MatchCards({ matches, source, canApply, onApply }: MatchCardsProps) {
  // Leaves out the heading as well, not just the list.
  if (matches.length === 0) return null
  return (
    <section>
      <h2 className="mb-1.5 flex items-center gap-1.5 font-medium">
        TM Suggestions <Badge>{matches.length}</Badge>
      </h2>
      <ol className="flex flex-col gap-1.5">
        {matches.map((match, i) => (
          <MatchCard
            key={match.entry.id}
            match={match}
            number={i + 1}
            source={source}
            canApply={canApply}
            onApply={onApply}
          />
        ))}
      </ol>
    </section>
  )
}

interface MatchCardProps extends Omit<MatchCardsProps, 'matches'> {
  match: TmMatch
  number: number
}

function MatchCard({ match, number, source, canApply, onApply }: MatchCardProps) {
  const { entry, matchPercent, matchType } = match
  // An exact match needs no repair, and without a source there is nothing to compare with. The
  // result may still be undefined, and then the second button is not shown.
  const repair =
    matchPercent < 100 && source
      ? repairFuzzyMatch(source, entry.source_text, entry.target_text)
      : undefined
  // Only the first card can be highlighted, and only from 85 percent: a best match of 84 gets no
  // border.
  const isClose = number === 1 && matchPercent >= 85
  return (
    <li className={cn('overflow-hidden rounded-md border', isClose && 'border-primary')}>
      <button
        type="button"
        disabled={!canApply}
        title={canApply ? 'Apply translation' : undefined}
        onClick={() => onApply(entry.target_text, match)}
        className="block w-full px-2 py-1.5 text-left enabled:hover:bg-accent"
      >
        <span className="flex items-center gap-1.5 text-xs">
          <span className={cn('font-semibold tabular-nums', percentColor(matchPercent))}>
            {matchPercent}%
          </span>
          <span className="text-muted-foreground">
            {matchType === 'exact' ? 'exact' : 'similar'}
          </span>
          {entry.usage_count > 1 && (
            <span className="text-muted-foreground">{entry.usage_count}×</span>
          )}
          {entry.quality_score >= 90 && (
            <span title="Confirmed by people" className="text-warning">
              <Star aria-label="High quality" className="size-3 fill-current" />
            </span>
          )}
          <kbd className="ml-auto text-muted-foreground">Alt {number}</kbd>
        </span>
        {matchPercent < 100 && (
          <span className="line-clamp-2 text-muted-foreground">
            <SourceDiff source={source} matchSource={entry.source_text} />
          </span>
        )}
        <span className="line-clamp-3">{entry.target_text}</span>
      </button>
      {repair && (
        <button
          type="button"
          disabled={!canApply}
          onClick={() => onApply(repair.repairedText, match)}
          className="block w-full border-t bg-muted px-2 py-1.5 text-left enabled:hover:bg-accent"
        >
          <span className="flex justify-between gap-2 text-muted-foreground text-xs">
            <span>
              Auto-repaired ({repair.confidence}% confidence, {repair.changeCount} change
              {repair.changeCount > 1 && 's'})
            </span>
            <kbd className="shrink-0">Alt ⇧ {number}</kbd>
          </span>
          {repair.repairedText}
        </button>
      )}
    </li>
  )
}

/** The remembered sentence, with the words in which the one on screen differs. */
function SourceDiff({ source, matchSource }: { source: string; matchSource: string }) {
  // Words are compared without regard to case or place, so a mere change of order marks nothing.
  // Punctuation belongs to its word: "cat." differs from "cat". A blank text matches null, which
  // gives an empty set.
  const own = new Set(source.toLowerCase().match(/\S+/g))
  const words = new Set(matchSource.toLowerCase().match(/\S+/g))
  // Words of the current sentence that the remembered one lacks, at most three to keep the card
  // short. For "Page 7 of Berlin" against "Page 3 of Berlin", the "3" is marked in place and "7"
  // follows at the end.
  const missing = (source.match(/\S+/g) ?? [])
    .filter((word) => !words.has(word.toLowerCase()))
    .slice(0, 3)
  return (
    <>
      {(matchSource.match(/\s+|\S+/g) ?? []).map((piece, i) =>
        !piece.trim() || own.has(piece.toLowerCase()) ? (
          piece
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
          <mark key={i} className="rounded-xs bg-warning-tint text-foreground">
            {piece}
          </mark>
        ),
      )}
      {missing.length > 0 && <del className="ml-1 text-destructive">{missing.join(' ')}</del>}
    </>
  )
}
