/*
 * Draws the progress of some segments as a coloured bar and as a legend with figures, and words
 * their size. Bar and legend both take order, labels and colours from the status options, so a
 * change there reaches both.
 */
import { cn } from '#core/ui/cn.ts'
import { counted, useNotation } from '#core/ui/notation.ts'
import type { Progress } from '../records/files.ts'
import { statusOptions } from './statuses.ts'

/** Each status as wide as its share. */
export function StatusBar({ progress, className }: { progress: Progress; className?: string }) {
  const { byStatus, segments } = progress
  // Widths are shares of all segments: 50 confirmed of 200 take 25%. Untranslated ones get no
  // piece, so the background shows through as what is left to do. The order is reversed to put the
  // most advanced status on the left.
  return (
    <div
      role="img"
      aria-label={`${progress.done}% confirmed, ${progress.translated}% translated`}
      className={cn('flex h-1.5 overflow-hidden rounded-full bg-accent', className)}
    >
      {statusOptions
        .filter(({ value }) => value !== 'untranslated' && byStatus[value] > 0)
        .toReversed()
        .map(({ value, label, color }) => (
          <span
            key={value}
            title={`${label}: ${byStatus[value]}`}
            className={color}
            style={{ width: `${(byStatus[value] / segments) * 100}%` }}
          />
        ))}
    </div>
  )
}

export function StatusLegend({ progress }: { progress: Progress }) {
  // Unlike the bar, the legend names untranslated segments too; statuses without segments are left
  // out.
  const { figure } = useNotation()
  return (
    <ul className="flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground text-xs">
      {statusOptions
        .filter(({ value }) => progress.byStatus[value] > 0)
        .map(({ value, label, color }) => (
          <li key={value} className="flex items-center gap-1.5">
            <span aria-hidden className={cn('size-2 rounded-full', color)} />
            {label}{' '}
            <span className="text-foreground tabular-nums">{figure(progress.byStatus[value])}</span>
          </li>
        ))}
    </ul>
  )
}

/** "1,204 segments, 8,310 words" */
export const sizeOf = ({ segments, words }: Pick<Progress, 'segments' | 'words'>): string =>
  `${counted(segments, 'segment')}, ${counted(words, 'word')}`
