/*
 * Draws one slide's result from a practice run: a score tile, the time against its target, the
 * three ratings and an optional note. The score comes from the ratings alone, while the icon and
 * the colour of the time depend on the duration alone, so a slide can score well and still be
 * marked as over time.
 */
import { CircleCheck, TriangleAlert } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { durationText, type PitchSlide, type SlidePracticeResult, slideScore } from './slides.ts'

interface PitchPracticeResultCardProps {
  result: SlidePracticeResult
  /** Missing where it was deleted since. */
  slide: PitchSlide | undefined
}

/** How one slide went. */
export function PitchPracticeResultCard({ result, slide }: PitchPracticeResultCardProps) {
  // Ratings of 4, 4 and 4 give 80 and the success colour, 3, 3 and 3 give 60 and the warning
  // colour, and anything lower is shown as destructive.
  const score = slideScore(result)
  // Exactly on target still counts as in time. Without the slide there is no target left to
  // compare with, so the result is never marked as over, and the text shows the time spent alone.
  const isOver = slide !== undefined && result.timeSpent > slide.targetDuration
  const Icon = isOver ? TriangleAlert : CircleCheck
  return (
    <li className="flex items-center gap-3">
      <span
        className={cn(
          'flex size-9 shrink-0 items-center justify-center rounded-md font-semibold tabular-nums',
          score >= 80
            ? 'bg-success-tint text-success'
            : score >= 60
              ? 'bg-warning-tint text-warning'
              : 'bg-destructive-tint text-destructive',
        )}
      >
        {score}
      </span>
      <div className="min-w-0 flex-1">
        <p className="truncate">{slide?.title ?? 'A slide that is gone'}</p>
        <p className="text-muted-foreground text-xs tabular-nums">
          <span className={isOver ? 'text-destructive' : 'text-success'}>
            {durationText(result.timeSpent)}
            {slide && ` / ${durationText(slide.targetDuration)}`}
          </span>{' '}
          · C:{result.clarity} · F:{result.confidence} · D:{result.dataUsage}
        </p>
        {result.notes && <p className="text-muted-foreground text-xs italic">“{result.notes}”</p>}
      </div>
      <Icon
        aria-label={isOver ? 'Over time' : 'In time'}
        className={cn('size-4 shrink-0', isOver ? 'text-destructive' : 'text-success')}
      />
    </li>
  )
}
