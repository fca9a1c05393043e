import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { percentColor } from '../memory/MatchCards.tsx'
import { wordDiff } from '../parts/wordDiff.ts'

interface TmMatchBadgeProps {
  sourceText: string
  /** Both empty where nobody knows any more what it was taken from. */
  matchSourceText: string
  matchTargetText: string
  matchPercent: number
}

const looks = {
  same: undefined,
  removed: 'line-through opacity-70',
  added: 'rounded-xs bg-background/20 px-0.5 font-semibold',
}

/** How much alike the sentence is whose translation was taken, and where it differs. */
export function TmMatchBadge({
  sourceText,
  matchSourceText,
  matchTargetText,
  matchPercent,
}: TmMatchBadgeProps) {
  const badge = (
    <span className={cn('tabular-nums', percentColor(matchPercent))}>{matchPercent}%</span>
  )
  if (!matchSourceText) return <span title="Taken from a match">{badge}</span>
  return (
    <Tooltip
      side="bottom"
      delay={300}
      content={
        <span className="flex flex-col gap-1">
          <span className="font-medium">TM Source Diff</span>
          <span>
            {wordDiff(matchSourceText, sourceText).map(({ text, type }, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order
              <span key={i}>
                <span className={looks[type]}>{text}</span>{' '}
              </span>
            ))}
          </span>
          <span className="border-background/30 border-t pt-1 font-medium">TM Translation</span>
          <span>{matchTargetText}</span>
        </span>
      }
    >
      {badge}
    </Tooltip>
  )
}
