import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'

const tell = (error: unknown, otherwise: string) =>
  toast.error((error instanceof Error && error.message) || otherwise)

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

/** Some browsers refuse the clipboard; that is no failure of what was done. */
export const copy = (text: string, success: string) =>
  navigator.clipboard.writeText(text).then(
    () => toast.info(success),
    () => {},
  )

/** Copies where a signer signs. Only the sender gets the link, since whoever has it signs in that name. */
export async function copySigningLink({ id, name }: { id: string; name: string }): Promise<void> {
  try {
    const token = await callDatabase('inkseal_signing_token', { p_signer_id: id })
    await copy(publicLink(`/sign/${token}`), `Signing link of ${name} copied`)
  } catch (error) {
    tell(error, 'The link could not be copied')
  }
}

/** The agreements of a grant that were sent to be signed, the latest first. */
export const envelopesOf = (grantId: string) =>
  tableQuery({
    key: ['sharewick-grant-envelopes', grantId],
    tables: ['inkseal_documents', 'inkseal_signers'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('inkseal_documents')
          .select(
            'id, status, created_at, created_by, inkseal_signers (id, name, status, signed_at)',
          )
          .eq('custom_fields->sharewick->>grant_id', grantId)
          .order('created_at', { ascending: false })
          .order('order_position', { referencedTable: 'inkseal_signers' })
          .abortSignal(signal),
      ) ?? [],
  })
