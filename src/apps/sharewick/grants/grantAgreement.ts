import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { copy, tell } from '../parts/signingLinks.ts'

/** Has the agreement written and opens it. */
export async function generateGrantAgreementPdf(grantId: string): Promise<void> {
  try {
    const { url } = await callFunction('sharewick-grant-pdf', { grantId })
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

/** Puts the agreement before the company's signer and the recipient. */
export async function sendGrantAgreementEnvelope(grantId: string): Promise<void> {
  try {
    const answer = await callFunction('sharewick-grant-create-envelope', {
      grantId,
    })
    if (!answer.notified) {
      toast.warning('Ready to be signed, but no e-mail was sent', {
        description: 'Copy each signer’s link from the grant and hand it over.',
      })
    } else toast.success('Grant agreement sent for signature')
    void refreshTables(['inkseal_documents'])
    const [first] = answer.signing_links
    if (first?.url && first.party !== 'recipient') {
      await copy(first.url, `Board signing link copied (${first.email})`)
    }
  } catch (error) {
    tell(error, 'Failed to send envelope')
  }
}
