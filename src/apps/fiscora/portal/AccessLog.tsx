import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { type PortalType, portalTypes, redactAccessMetadata } from '#lib/ledger/portalAccess.ts'
import { capitalize } from '#lib/text.ts'
import { momentText } from './moment.ts'
import type { PortalAccess } from './portalAccess.ts'

/** What people from outside did, and what was done about their access. */
export function AccessLog({ log, identities }: Pick<PortalAccess, 'log' | 'identities'>) {
  if (log.length === 0) {
    return <p className="text-muted-foreground">Nobody has come yet.</p>
  }
  return (
    <Card className="max-w-3xl divide-y p-0">
      {log.map(({ id, action, portal_type, identity_id, created_at, metadata }) => {
        const person = identities.find((identity) => identity.id === identity_id)
        const facts = Object.values(redactAccessMetadata(metadata) ?? {}).map((value) =>
          typeof value === 'string' ? value.replaceAll('_', ' ') : JSON.stringify(value),
        )
        return (
          <div key={id} className="flex min-h-10 items-center gap-3 px-4 py-1.5">
            <span className="w-40 shrink-0 text-muted-foreground text-xs tabular-nums">
              {momentText(created_at)}
            </span>
            <span className="font-medium">{capitalize(action.replaceAll('_', ' '))}</span>
            <span className="min-w-0 flex-1 truncate text-muted-foreground">
              {[person?.email, ...facts].filter(Boolean).join(' · ')}
            </span>
            {portal_type && (
              <Badge tone="outline">{portalTypes[portal_type as PortalType] ?? portal_type}</Badge>
            )}
          </div>
        )
      })}
    </Card>
  )
}
