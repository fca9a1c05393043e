/*
 * Draws a bar for how much of the permitted length a text uses, with the figures beside it. All
 * the reckoning is done by lengthState, and when that returns nothing, no bar is shown.
 */
import { type LengthBarProps, lengthState } from './lengthState.ts'

export function LengthBar(props: LengthBarProps) {
  const state = lengthState(props)
  if (!state) return null
  const { most, over, share, told } = state
  // Being over the limit is tested first and beats the share. Otherwise a share of 80 already
  // warns, while 79 is still success.
  const color = over > 0 ? 'destructive' : share >= 80 ? 'warning' : 'success'
  return (
    <p title={told} className="mt-1 flex items-center gap-2 text-xs tabular-nums">
      <span className="h-1 flex-1 overflow-hidden rounded-full bg-accent">
        <span
          className="block h-full"
          style={{ width: `${share}%`, background: `var(--${color})` }}
        />
      </span>
      <span style={{ color: over > 0 ? 'var(--destructive)' : undefined }}>
        {props.current}/{most}
        {over > 0 && ` +${over}`}
      </span>
    </p>
  )
}
