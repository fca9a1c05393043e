import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import {
  candidateStatuses,
  difficultyLevels,
  invitationStatuses,
  lookOf,
  recommendations,
  testCategories,
} from '#lib/assessments/vocabulary.ts'

interface HueChipProps {
  color: string
  className?: string
  children: ReactNode
}

/** A word with the colour that it has everywhere in the app. */
export const HueChip = ({ color, className, children }: HueChipProps) => (
  <span
    style={{ backgroundColor: `color-mix(in oklab, ${color} 14%, transparent)` }}
    className={cn(
      'inline-flex h-5 max-w-full shrink-0 items-center gap-1.5 rounded-sm px-1.5 text-xs',
      className,
    )}
  >
    <span aria-hidden className="size-1.5 shrink-0 rounded-full" style={{ background: color }} />
    <span className="truncate">{children}</span>
  </span>
)

interface WordProps {
  value: string
}

export const LookChip = ({ label, color }: { label: string; color: string }) => (
  <HueChip color={color}>{label}</HueChip>
)

const Word = ({ looks, value }: WordProps & { looks: Parameters<typeof lookOf>[0] }) => (
  <LookChip {...lookOf(looks, value)} />
)

export const CategoryChip = (word: WordProps) => <Word looks={testCategories} {...word} />
export const DifficultyChip = (word: WordProps) => <Word looks={difficultyLevels} {...word} />
export const CandidateChip = (word: WordProps) => <Word looks={candidateStatuses} {...word} />

/** An invitation is "sent" from the beginning, and its letter once the mail server has taken it. */
export const InvitationChip = ({ value, sentAt }: WordProps & { sentAt?: string | null }) =>
  value === 'sent' && !sentAt ? (
    <HueChip color="var(--muted-foreground)">Not sent yet</HueChip>
  ) : (
    <Word looks={invitationStatuses} value={value} />
  )

export const RecommendationChip = (word: WordProps) => <Word looks={recommendations} {...word} />

/** Words that describe a record: the first few, and how many more there are. */
export const Tags = ({ tags, most = 3 }: { tags: readonly string[]; most?: number }) =>
  tags.length > 0 && (
    <span className="flex min-w-0 items-center gap-1 overflow-hidden">
      {tags.slice(0, most).map((tag) => (
        <span key={tag} className="truncate rounded-sm border px-1.5 text-muted-foreground text-xs">
          {tag}
        </span>
      ))}
      {tags.length > most && (
        <span className="text-muted-foreground text-xs">+{tags.length - most}</span>
      )}
    </span>
  )

interface ScoreProps {
  value: number | null
  /** From where on it is good, and fair. */
  marks?: readonly [good: number, fair: number]
  className?: string
}

/** A percentage, and whether it is good, fair or poor. */
export function Score({ value, marks: [good, fair] = [80, 60], className }: ScoreProps) {
  if (value === null) return <span className="text-muted-foreground">—</span>
  const tone = value >= good ? 'text-success' : value >= fair ? 'text-warning' : 'text-destructive'
  return <span className={cn('font-medium tabular-nums', tone, className)}>{value}%</span>
}

/** Where nobody has measured anything. */
export const NoData = () => <span className="text-muted-foreground">No data</span>
