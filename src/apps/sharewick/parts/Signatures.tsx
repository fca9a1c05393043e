import { useQuery } from '@tanstack/react-query'
import { Link } from 'lucide-react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { copySigningLink, envelopesOf, type SignedRecord } from './signingLinks.ts'

const closed = ['declined', 'expired', 'voided']

/** Who has signed the latest paper about a record, with the link for whoever hasn't. */
export function Signatures({ of: record, title }: { of: SignedRecord; title?: string }) {
  const { format } = useEquity()
  const { user } = useAuth()
  const [envelope] = useQuery(envelopesOf(record)).data ?? []
  if (!envelope) return null
  const isOpen = !closed.includes(envelope.status)
  const isSender = envelope.created_by === user?.id
  return (
    <div>
      {title && <h3 className="font-semibold">{title}</h3>}
      <p className="text-muted-foreground">
        {isOpen ? 'Sent for signature' : `Sent, then ${envelope.status},`} on{' '}
        {format.formatDate(envelope.created_at)}
      </p>
      <ul className="flex flex-col gap-1">
        {envelope.inkseal_signers.map(({ id, name, status, signed_at }) => {
          const signed = signed_at || ['signed', 'completed'].includes(status)
          return (
            <li key={id} className="flex min-h-8 items-center gap-3">
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <StatusBadge tone={signed ? 'success' : 'warning'}>
                {signed
                  ? `Signed${signed_at ? ` on ${format.formatDate(signed_at)}` : ''}`
                  : 'Not signed yet'}
              </StatusBadge>
              {!signed && isOpen && isSender && (
                <Button variant="ghost" size="sm" onClick={() => copySigningLink({ id, name })}>
                  <Link aria-hidden />
                  Copy link
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
