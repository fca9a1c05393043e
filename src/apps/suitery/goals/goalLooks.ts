/*
 * Lookup tables that turn the stored keys of goals, confidence, cycles and risks into labels,
 * tones, colours and icons, with two helpers that fall back to a default look. Views read from
 * here, so a key looks the same wherever it is shown. The tables hold no state, and the zoom
 * levels of the timeline sit beside them.
 */
import {
  CircleCheck,
  CircleDashed,
  CircleX,
  Clock,
  type LucideIcon,
  OctagonAlert,
  Rocket,
  ThumbsUp,
  TriangleAlert,
  UserX,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import type { GoalRisk, GoalStatus } from '#lib/organizations/goals.ts'

/**
 * The tone is for a Badge, while color is a CSS variable for places that need a plain colour
 * value; both should tell the same story.
 */
interface Look {
  label: string
  tone: Tone
  color: string
  icon: LucideIcon
}

/**
 * Typed by GoalStatus, so a status added to that union has to get a look here before the code
 * compiles.
 */
export const goalStatuses: Record<GoalStatus, Look> = {
  not_started: {
    label: 'Not Started',
    tone: 'neutral',
    color: 'var(--muted-foreground)',
    icon: CircleDashed,
  },
  in_progress: { label: 'In Progress', tone: 'primary', color: 'var(--primary)', icon: Clock },
  at_risk: { label: 'At Risk', tone: 'warning', color: 'var(--warning)', icon: TriangleAlert },
  completed: { label: 'Completed', tone: 'success', color: 'var(--success)', icon: CircleCheck },
  cancelled: {
    label: 'Cancelled',
    tone: 'destructive',
    color: 'var(--destructive)',
    icon: CircleX,
  },
}
/**
 * Accepts any string, since the cast proves nothing at run time: an unknown status is shown as
 * "Not Started" instead of failing on a missing look.
 */
export const lookOfStatus = (status: string): Look =>
  goalStatuses[status as GoalStatus] ?? goalStatuses.not_started

/** How sure people are that a goal will be reached, the surest first. */
export const confidenceScale: Record<string, Look & { description: string }> = {
  confident: {
    label: 'Confident',
    tone: 'success',
    color: 'var(--success)',
    icon: Rocket,
    description: 'Ahead, or as good as done',
  },
  on_track: {
    label: 'On track',
    tone: 'primary',
    color: 'var(--primary)',
    icon: ThumbsUp,
    description: 'It goes as planned',
  },
  at_risk: {
    label: 'Unsure',
    tone: 'warning',
    color: 'var(--warning)',
    icon: TriangleAlert,
    description: 'It needs attention to succeed',
  },
  off_track: {
    label: 'Off track',
    tone: 'destructive',
    color: 'var(--destructive)',
    icon: OctagonAlert,
    description: 'It won’t be reached like this',
  },
}
/**
 * A goal with no confidence, or with a key that isn't in the scale, counts as on_track. That entry
 * must therefore stay in the scale, as the assertion relies on it.
 */
export const confidenceOf = (key: string | null) =>
  confidenceScale[key ?? ''] ?? confidenceScale.on_track!

/**
 * The value type includes undefined, so callers must handle a status that has no entry; unlike the
 * goal statuses there is no default.
 */
export const cycleStatuses: Record<string, { label: string; tone: Tone } | undefined> = {
  planning: { label: 'Planning', tone: 'neutral' },
  active: { label: 'Active', tone: 'success' },
  completed: { label: 'Completed', tone: 'outline' },
}

export const goalRiskLooks: Record<GoalRisk['kind'], { label: string; icon: LucideIcon }> = {
  stale: { label: 'No check-ins', icon: CircleDashed },
  low_confidence: { label: 'Low confidence', icon: OctagonAlert },
  overdue: { label: 'Overdue', icon: TriangleAlert },
  no_owner: { label: 'No owner', icon: UserX },
  behind_schedule: { label: 'Behind schedule', icon: Clock },
}
export const riskSeverityStyles: Record<GoalRisk['severity'], Tone> = {
  high: 'destructive',
  medium: 'warning',
  low: 'neutral',
}

/**
 * The longer the span, the narrower its columns: from 120 for three months down to 50 for twelve.
 */
export const timelineZoomLevels = {
  quarter: { months: 3, colWidth: 120, label: '3 Months' },
  half: { months: 6, colWidth: 80, label: '6 Months' },
  year: { months: 12, colWidth: 50, label: '12 Months' },
}
