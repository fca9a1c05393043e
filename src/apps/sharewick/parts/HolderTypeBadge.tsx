import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { holderType } from '#lib/equity/holders.ts'

const tones: Record<string, Tone> = {
  founders: 'primary',
  investors: 'success',
  employees: 'neutral',
  advisors: 'neutral',
  entities: 'outline',
}

/** The kind of holder; nothing for a kind that the product doesn't know. */
export function HolderTypeBadge({ type, className }: { type: string; className?: string }) {
  const known = holderType(type)
  if (!known) return null
  return (
    <Badge tone={tones[known.group]} className={className}>
      {known.label}
    </Badge>
  )
}
