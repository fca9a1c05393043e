import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'

const tell = (error: unknown, otherwise: string) =>
  toast.error((error instanceof Error && error.message) || otherwise)

/** Has the agreement written and opens it. */
export async function generateGrantAgreementPdf(grantId: string): Promise<void> {
  try {
    const { url } = await callFunction<{ url?: string }>('sharewick-grant-pdf', { grantId })
    if (!url) {
      toast.error('PDF generation failed')
      return
    }
    window.open(url, '_blank', 'noopener,noreferrer')
    toast.success('Grant agreement generated')
  } catch (error) {
    tell(error, 'Failed to generate PDF')
  }
}

interface EnvelopeAnswer {
  /** The board's comes first. */
  signing_links?: { url: string; email: string }[]
  error?: string
}

/** Sends the agreement to the company's signer and the recipient. */
export async function sendGrantAgreementEnvelope(grantId: string): Promise<void> {
  try {
    const answer = await callFunction<EnvelopeAnswer>('sharewick-grant-create-envelope', {
      grantId,
    })
    if (answer.error) throw new Error(answer.error)
    toast.success('Grant agreement sent for signature')
    void refreshTables(['sharewick_documents'])
    const [board] = answer.signing_links ?? []
    if (!board?.url) return
    const copied = await navigator.clipboard.writeText(board.url).then(
      () => true,
      () => false,
    )
    if (copied) toast.info(`Board signing link copied (${board.email})`)
  } catch (error) {
    tell(error, 'Failed to send envelope')
  }
}
