import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { hasAccount } from '../_shared/docusign/account.ts'
import { sendEnvelope } from '../_shared/docusign/envelopes.ts'
import { scheduleLook } from '../_shared/docusign/followEnvelopes.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { isFileOf, storedPath } from '../_shared/files/storedPath.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireCompany, requireFiles } from '../_shared/rights/access.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('account'), companyId: z.guid() }),
  z.object({
    action: z.literal('send'),
    companyId: z.guid(),
    documentId: z.guid(),
    signers: z
      .array(z.object({ name: z.string().trim().min(1), email: z.email() }))
      .min(1)
      .max(50),
    message: z.string().max(10_000).nullish(),
    sequential: z.boolean().default(false),
  }),
])

/** Sends documents of a company's data room through DocuSign. */
export default async function handler(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  if (asked.action === 'account') {
    await requireCompany(person, asked.companyId, 'records')
    return reply({ isSet: hasAccount(host) })
  }
  await requireCompany(person, asked.companyId, 'records', true)
  const { companyId, documentId, signers, message, sequential } = asked
  const { title, fileName, file } = await readDocument(person, host, companyId, documentId)
  const envelopeId = await sendEnvelope(host, {
    title,
    fileName,
    file,
    signers,
    message: message?.trim() || null,
    sequential,
  })

  const db = asService(host)
  dataOf(
    await db
      .from('sharewick_docusign_envelopes')
      .insert({ company_id: companyId, document_id: documentId, envelope_id: envelopeId }),
  )
  await scheduleLook(db)
  return reply({ envelopeId })
}

/** The stored file itself, for someone who may read it. */
async function readDocument(person: Caller, host: FunctionHost, companyId: string, id: string) {
  const data = dataOf(
    await person.db
      .from('sharewick_documents')
      .select('title, file_name, file_url, sharewick_companies (workspace_id)')
      .match({ id, company_id: companyId })
      .maybeSingle(),
  )
  const store = objectStoreOf(host)
  const path = storedPath(data?.file_url)
  const workspaceId = data?.sharewick_companies.workspace_id
  if (!data || !path || !workspaceId || !isFileOf(workspaceId, path)) {
    throw new Refusal(404, 'no_file', 'This document has no stored file.')
  }
  await requireFiles(person, [path])
  const response = await host.fetch(presign(store, { method: 'GET', path, expiresIn: 60 }))
  if (!response.ok) throw new Refusal(502, 'storage_failed', 'The stored file could not be read.')
  return {
    title: data.title,
    fileName: data.file_name || `${data.title}.pdf`,
    file: new Uint8Array(await response.arrayBuffer()),
  }
}
