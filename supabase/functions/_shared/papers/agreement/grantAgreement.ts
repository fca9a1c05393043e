import { z } from 'zod'
import { normalizeCurrencyCode } from '#lib/currency.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import type { Party } from '#lib/papers/paper.ts'
import { readHtml } from '#lib/papers/readHtml.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { readObject, readText } from '#lib/read.ts'
import { dataOf } from '../../dataOf.ts'
import { Refusal } from '../../reply.ts'
import type { Caller } from '../../rights/caller.ts'
import { requireModestText } from '../requireModestText.ts'
import { type AgreedGrant, agreementValues } from './agreementValues.ts'
import { standardAgreement } from './standardAgreement.ts'

export const grantRequest = z.object({ grantId: z.uuid() })

/** Files of agreements; those in a workspace's folder "grants" are for its editors. */
export const agreementBucket = 'inkseal-documents'

/** Writes the agreement of a grant that the caller may see, from the company's own text or the standard one. */
export async function writeGrantAgreement({ db }: Caller, grantId: string) {
  const found = dataOf(
    await db
      .from('sharewick_option_grants')
      .select('*, company:sharewick_companies (name, workspace_id)')
      .eq('id', grantId)
      .maybeSingle(),
  )
  if (!found) throw new Refusal(404, 'not_found', 'This grant is no longer on record.')
  const { company, ...row } = found
  const grant: AgreedGrant = withTerms(row)
  // People who see only their own rows can't read the table of settings.
  const stored = dataOf(
    await db.rpc('sharewick_read_settings', { p_company_ids: [row.company_id] }),
  )
  const settings = readObject(stored[0]?.settings)
  const signing = readObject(settings.grant_signing)
  const signerName = readText(signing.board_signer_name, '')

  const values = agreementValues(grant, {
    companyName: company.name,
    signerName,
    currency: normalizeCurrencyCode(settings.currency) ?? 'USD',
  })
  const template = readText(readObject(settings.grant_template).html, '')
  requireModestText(template, 200_000)
  // A field without a value is left blank to be filled in by hand.
  const blocks = readHtml(template.trim() || standardAgreement(grant), (text) =>
    text.replace(
      /\{\{\s*(\w+)\s*\}\}/g,
      (_, field) => values[field as keyof typeof values] || '__________',
    ),
  )
  const title = `Grant agreement — ${grant.recipient_name}`
  const parties: Party[] = [
    { heading: `For ${company.name}`, name: signerName },
    { heading: 'The Recipient', name: grant.recipient_name },
  ]
  const pdf = await writePdf({
    title,
    author: company.name,
    size: 'letter',
    blocks: [...blocks, { kind: 'signatures', parties }],
  })
  if (pdf.unwritten.length > 0) {
    throw new Refusal(
      422,
      'unwritable',
      `The agreement can't show these characters yet: ${pdf.unwritten.slice(0, 10).join(' ')}. Write them in Latin letters.`,
    )
  }
  return {
    grant,
    title,
    companyName: company.name as string,
    workspaceId: company.workspace_id as string,
    signer: {
      name: signerName,
      email: readText(signing.board_signer_email, ''),
      isNeeded: signing.require_signature !== false,
    },
    pdf,
  }
}
