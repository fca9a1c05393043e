/*
 * Turns a severity into a badge: empty text shows nothing, and whatever is neither critical nor
 * important reads Minor.
 */
import { Badge } from '#core/ui/Badge.tsx'

export function RedlineSeverityBadge({ severity }: { severity: string }) {
  if (!severity) return null
  if (severity === 'critical') return <Badge tone="destructive">Critical</Badge>
  if (severity === 'important') return <Badge tone="warning">Important</Badge>
  return <Badge className="text-muted-foreground">Minor</Badge>
}
