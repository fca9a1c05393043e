/*
 * Lookup tables from a rating or device to its icon, mostly paired with a badge tone. The Marks
 * type names the keys, so a missing or misspelt one fails type checking.
 */
import {
  CircleAlert,
  Frown,
  Gauge,
  Hourglass,
  type LucideIcon,
  Meh,
  Monitor,
  SignalHigh,
  SignalLow,
  SignalMedium,
  Smartphone,
  Smile,
  Tablet,
  Timer,
  UserRoundPlus,
  Zap,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

/** Signs and colours that say at a look what a mail, its sender or an answer is like. */
type Marks<Key extends string> = Readonly<Record<Key, readonly [icon: LucideIcon, tone: Tone]>>

export const moodMarks: Marks<'positive' | 'negative' | 'urgent' | 'neutral'> = {
  positive: [Smile, 'success'],
  negative: [Frown, 'warning'],
  urgent: [CircleAlert, 'destructive'],
  neutral: [Meh, 'neutral'],
}

/**
 * The signal bars fall with familiarity, and a new sender gets a sign of its own instead of an
 * empty bar.
 */
export const senderMarks: Marks<'trusted' | 'frequent' | 'occasional' | 'new'> = {
  trusted: [SignalHigh, 'success'],
  frequent: [SignalMedium, 'primary'],
  occasional: [SignalLow, 'warning'],
  new: [UserRoundPlus, 'outline'],
}

export const speedMarks: Marks<'fast' | 'good' | 'moderate' | 'slow'> = {
  fast: [Zap, 'success'],
  good: [Gauge, 'primary'],
  moderate: [Timer, 'warning'],
  slow: [Hourglass, 'neutral'],
}

/**
 * Bare icons without a tone, so a value here is not a pair to take apart.
 */
export const deviceMarks = { desktop: Monitor, mobile: Smartphone, tablet: Tablet }
