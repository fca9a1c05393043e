/*
 * Shows one signing envelope: its state and dates, the message, the signers and the history. The
 * envelope comes in from the list, while the history is fetched here and has its own loading and
 * failure view, so the rest can be read before it arrives. The footer leads to the document's text
 * and to the same envelope in Inkseal, and is left out for samples.
 */
import { ArrowUpRight, FileText } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { capitalize } from '#lib/text.ts'
import { type LegalEnvelope, useEnvelopeSteps } from '../records/envelopes.ts'
import { isSample } from '../records/sampled.ts'
import { envelopeStatusOf } from './envelopeStatuses.ts'

/**
 * Keyed by a signer's status, not by the envelope's, which gets its tone from envelopeStatusOf.
 * The const assertion keeps the values as literal tones instead of plain strings.
 */
const tones = { signed: 'success', declined: 'destructive', pending: 'neutral' } as const

/** Who was asked to sign an envelope, and everything that happened to it. */
export function EnvelopeDetail({ envelope }: { envelope: LegalEnvelope }) {
  // A completion date takes precedence over the expiry date in the header. Without one, the expiry
  // reads 'Expired' if the status is 'expired' and 'Open until' otherwise, and with neither date
  // only the badge remains.
  const { id, document, documentId, status, message, signers, expiresAt, completedAt } = envelope
  // Dates without a time serve the header and the signers, while the steps of the history use
  // moment. A signer who has signed shows the date in place of the status word, so 'pending' reads
  // 'Pending' until then.
  const { date, moment } = useNotation()
  const { open } = useFrame()
  // The router is needed beside open because the Inkseal link is a full path outside this app's
  // own places.
  const navigate = useNavigate()
  const steps = useEnvelopeSteps(envelope)
  const { label, tone } = envelopeStatusOf(status)
  return (
    <Card className="flex flex-col gap-4">
      <header>
        <h2 className="font-semibold text-base">{document}</h2>
        <p className="mt-1 flex flex-wrap items-center gap-2 text-muted-foreground text-xs">
          <Badge tone={tone}>{label}</Badge>
          {completedAt
            ? `Completed ${date(completedAt)}`
            : expiresAt && `${status === 'expired' ? 'Expired' : 'Open until'} ${date(expiresAt)}`}
        </p>
      </header>
      {message && <p className="rounded-md bg-accent px-3 py-2">{message}</p>}
      <section>
        <h3 className="mb-2 font-medium">Signers</h3>
        <ul className="flex flex-col gap-2">
          {signers.map((signer) => (
            <li key={signer.id} className="flex items-center gap-3">
              <div className="min-w-0 flex-1">
                <p className="truncate">{signer.name}</p>
                <p className="truncate text-muted-foreground text-xs">{signer.email}</p>
              </div>
              <StatusBadge tone={tones[signer.status]}>
                {signer.signedAt ? date(signer.signedAt) : capitalize(signer.status)}
              </StatusBadge>
            </li>
          ))}
        </ul>
      </section>
      <section>
        <h3 className="mb-2 font-medium">What happened</h3>
        <QueryView query={steps} failure="The history could not be loaded.">
          {(found) => (
            <ol className="flex flex-col gap-2 border-l pl-4">
              {found.map(({ action, actor, timestamp, detail }) => (
                <li key={`${timestamp} ${action} ${actor}`}>
                  <p>
                    <span className="font-medium">{action}</span>{' '}
                    <span className="text-muted-foreground">{actor}</span>
                  </p>
                  {detail && <p>{detail}</p>}
                  <p className="text-muted-foreground text-xs">{moment(timestamp)}</p>
                </li>
              ))}
            </ol>
          )}
        </QueryView>
      </section>
      {!isSample(id) && (
        <footer className="flex flex-wrap gap-2">
          <Button variant="outline" size="sm" onClick={() => open(`editor/${documentId}`)}>
            <FileText aria-hidden /> Text
          </Button>
          <Button variant="outline" size="sm" onClick={() => navigate(`/inkseal/documents/${id}`)}>
            <ArrowUpRight aria-hidden /> Open in Inkseal
          </Button>
        </footer>
      )}
    </Card>
  )
}
