import { Star, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeShortMoment } from '#core/ui/notation.ts'
import type { CheckHistoryEntry } from './useCheckHistory.ts'

const toneOf = (score: number) =>
  score >= 90 ? 'success' : score >= 70 ? 'warning' : 'destructive'

interface HistoryEntryCardProps {
  entry: CheckHistoryEntry
  onSelect: () => void
  onToggleFavorite: () => void
  onRemove: () => void
}

export function HistoryEntryCard({
  entry,
  onSelect,
  onToggleFavorite,
  onRemove,
}: HistoryEntryCardProps) {
  const { text, analysis, timestamp, isFavorite } = entry
  const count = analysis.issues.length
  const onHover = 'not-group-hover:out-of-sight'
  return (
    <li className="group flex items-start gap-0.5 rounded-lg border bg-card p-1 hover:border-input">
      <button
        type="button"
        onClick={onSelect}
        className="min-w-0 flex-1 rounded-md px-2 py-1 text-left"
      >
        <span className="wrap-anywhere line-clamp-2">
          {text.slice(0, 80)}
          {text.length > 80 && '...'}
        </span>
        <span className="mt-1.5 flex flex-wrap items-center gap-2 text-muted-foreground text-xs">
          {writeShortMoment(timestamp)}
          <Badge tone={toneOf(analysis.score)}>Score: {analysis.score}</Badge>
          {count > 0 && <span>{`${count} ${count === 1 ? 'issue' : 'issues'}`}</span>}
        </span>
      </button>
      <IconButton
        icon={Star}
        size="icon-sm"
        label={isFavorite ? 'Remove from favorites' : 'Add to favorites'}
        aria-pressed={isFavorite}
        onClick={onToggleFavorite}
        className={cn(isFavorite ? '[&_svg]:fill-warning [&_svg]:text-warning' : onHover)}
      />
      <IconButton
        icon={Trash2}
        size="icon-sm"
        label="Remove from history"
        onClick={onRemove}
        className={onHover}
      />
    </li>
  )
}
