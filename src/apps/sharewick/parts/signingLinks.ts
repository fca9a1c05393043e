import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'

export const tell = (error: unknown, otherwise: string) =>
  toast.error((error instanceof Error && error.message) || otherwise)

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

/** What a paper is about: a grant, or a consent of the board. */
export type SignedRecord = { grant_id: string } | { consent_id: string }

/** The papers about a record that were sent to be signed, the latest first. */
export function envelopesOf(record: SignedRecord) {
  const [[key, id]] = Object.entries(record) as [[string, string]]
  return tableQuery({
    key: ['sharewick-envelopes', id],
    tables: ['inkseal_documents', 'inkseal_signers'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('inkseal_documents')
          .select(
            'id, status, created_at, created_by, inkseal_signers (id, name, status, signed_at)',
          )
          .eq(`custom_fields->sharewick->>${key}`, id)
          .order('created_at', { ascending: false })
          .order('order_position', { referencedTable: 'inkseal_signers' })
          .abortSignal(signal),
      ) ?? [],
  })
}
