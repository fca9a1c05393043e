import { plural } from '#lib/text.ts'

export interface LengthBarProps {
  current: number
  /** In characters; without one, the source's length and the ratio decide. */
  limit?: number
  sourceLength?: number
  maxRatio?: number
}

/** How much room a translation may take, and how far beyond it is. */
export function lengthState({
  current,
  limit = 0,
  sourceLength = 0,
  maxRatio = 0,
}: LengthBarProps) {
  const most = limit > 0 ? limit : Math.ceil(sourceLength * maxRatio)
  if (most <= 0 || current === 0) return undefined
  const over = current - most
  const ofSource = maxRatio > 0 ? ` (${Math.round(maxRatio * 100)}% of source)` : ''
  return {
    most,
    over,
    share: Math.min((current / most) * 100, 100),
    told:
      (over > 0 ? `${plural(over, 'character')} over limit` : `${-over} characters remaining`) +
      ofSource,
  }
}
