import { Check, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { ConversionRequest } from '../safes/conversionRequests.ts'
import { type ConversionDecision, ConversionDecisionDialog } from './ConversionDecisionDialog.tsx'

interface PendingConversionsProps {
  round: FundingRound
  requests: ConversionRequest[]
}

/** The conversions that hold up a round; workspace admins decide them. */
export function PendingConversions({ round, requests }: PendingConversionsProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const { currentWorkspace } = useWorkspace()
  const [decision, setDecision] = useState<ConversionDecision>()
  const decides = reaches(currentWorkspace?.role, 'admin')

  return (
    <Section
      title={`${round.name} waits for approval`}
      description={
        decides
          ? 'It closes as entered once every conversion is approved. Declining one opens it again.'
          : 'It closes as entered once a workspace admin has approved the conversions.'
      }
      actions={
        decides &&
        requests.length > 1 && (
          <Button size="sm" onClick={() => setDecision({ requests, approve: true })}>
            Approve all {requests.length}
          </Button>
        )
      }
    >
      <ul className="divide-y rounded-lg border bg-card">
        {requests.map((request) => (
          <li key={request.id} className="flex items-center gap-3 px-4 py-2.5">
            <span className="min-w-0 flex-1 truncate font-medium">{request.shareholder_name}</span>
            <span className="tabular-nums">
              {format.formatNumber(request.proposed_shares)} shares at{' '}
              {formatPrice(request.proposed_price_per_share)}
            </span>
            {decides && (
              <span className="flex gap-1">
                <Button
                  variant="outline"
                  size="sm"
                  onClick={() => setDecision({ requests: [request], approve: true })}
                >
                  <Check aria-hidden />
                  Approve
                </Button>
                <Button
                  variant="ghost"
                  size="sm"
                  onClick={() => setDecision({ requests: [request], approve: false })}
                >
                  <X aria-hidden />
                  Decline
                </Button>
              </span>
            )}
          </li>
        ))}
      </ul>
      {decision && (
        <ConversionDecisionDialog {...decision} onClose={() => setDecision(undefined)} />
      )}
    </Section>
  )
}
