/*
 * Shows an overall confidence score for the active translation, with one bar for each factor
 * behind it. The segments are first narrowed to those with the same repetition key and context,
 * then segmentConfidence scores the active one against that small group. A segment whose
 * translation is blank gets no panel.
 */
import { useMemo } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { contextKey, repetitionKey } from '../parts/repetitions.ts'
import { type ConfidenceLevel, segmentConfidence } from '../qa/segmentQuality.ts'
import type { Segment } from '../records/segments.ts'

const tones: Record<ConfidenceLevel, Tone> = {
  high: 'success',
  medium: 'primary',
  low: 'warning',
  critical: 'destructive',
}
/**
 * The lower bound belongs to each band: 80 is success, 79 primary, 59 warning and 39 destructive.
 * The badge does not use these bounds but takes its tone from the level that came with the score.
 */
const barColor = (score: number) =>
  score >= 80
    ? 'bg-success'
    : score >= 60
      ? 'bg-primary'
      : score >= 40
        ? 'bg-warning'
        : 'bg-destructive'

/** How sure one can be of a translation, and why. */
export function ConfidencePanel({
  segment,
  segments,
}: {
  segment: Segment
  segments: readonly Segment[]
}) {
  const { source_text } = segment
  // The context is worked out once here, so that the memo can depend on its value and not on the
  // segment object. A new target text therefore causes no fresh search as long as the segments
  // array stays the same.
  const context = contextKey(segment)
  // The others say nothing of this one, and there may be fifty thousand.
  const alike = useMemo(() => {
    const key = repetitionKey(source_text)
    return segments.filter(
      (other) => repetitionKey(other.source_text) === key && contextKey(other) === context,
    )
  }, [segments, source_text, context])
  // This return has to stay below useMemo, because hooks must run in the same order on each
  // render, and a translation can turn from blank to filled while the panel is mounted.
  if (!segment.target_text.trim()) return null
  const { overall, factors, level } = segmentConfidence(segment, { allSegments: alike })
  return (
    <section>
      <h2 className="mb-1.5 flex items-center gap-1.5 font-medium">
        Confidence <Badge tone={tones[level]}>{overall}%</Badge>
      </h2>
      <ul className="flex flex-col gap-1 text-xs">
        {factors.map(({ name, score, description }) => (
          <li key={name} title={description} className="flex items-center gap-2">
            <span className="w-36 truncate text-muted-foreground">{name}</span>
            <span className="h-1 flex-1 overflow-hidden rounded-full bg-accent">
              <span className={`block h-full ${barColor(score)}`} style={{ width: `${score}%` }} />
            </span>
            <span className="w-7 text-right tabular-nums">{score}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
