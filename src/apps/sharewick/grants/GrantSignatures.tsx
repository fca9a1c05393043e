import { useQuery } from '@tanstack/react-query'
import { Link } from 'lucide-react'
import { publicLink } from '#core/data/pageSettings.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { copy, envelopesOf } from './grantAgreement.ts'

const closed = ['declined', 'expired', 'voided']

/** Who has signed the latest agreement, with the link for whoever hasn't. */
export function GrantSignatures({ grantId }: { grantId: string }) {
  const { format } = useEquity()
  const [envelope] = useQuery(envelopesOf(grantId)).data ?? []
  if (!envelope) return null
  const isOpen = !closed.includes(envelope.status)
  return (
    <Section
      title="Agreement"
      description={`${isOpen ? 'Sent for signature' : `Sent, then ${envelope.status},`} on ${format.formatDate(envelope.created_at)}`}
    >
      <ul className="flex flex-col gap-1">
        {envelope.inkseal_signers.map(({ id, name, status, signed_at, signing_token }) => {
          const signed = signed_at || ['signed', 'completed'].includes(status)
          return (
            <li key={id} className="flex min-h-8 items-center gap-3">
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <StatusBadge tone={signed ? 'success' : 'warning'}>
                {signed
                  ? `Signed${signed_at ? ` on ${format.formatDate(signed_at)}` : ''}`
                  : 'Not signed yet'}
              </StatusBadge>
              {!signed && isOpen && (
                <Button
                  variant="ghost"
                  size="sm"
                  onClick={() =>
                    copy(publicLink(`/sign/${signing_token}`), `Signing link of ${name} copied`)
                  }
                >
                  <Link aria-hidden />
                  Copy link
                </Button>
              )}
            </li>
          )
        })}
      </ul>
    </Section>
  )
}
