import { Badge } from '#core/ui/Badge.tsx'

export const TripStatus = ({ status }: { status: string }) => (
  <Badge tone={status === 'expensed' ? 'success' : 'neutral'}>
    {status === 'expensed' ? 'Expensed' : 'Logged'}
  </Badge>
)
