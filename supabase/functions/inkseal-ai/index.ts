import { Buffer } from 'node:buffer'
import { z } from 'zod'
import { askModel } from '../_shared/ai/askModel.ts'
import { openDocument, partsOf, unreadOf } from '../_shared/ai/readDocument.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'
import { pathOfFile, readAgreementFile } from '../_shared/signing/agreementFile.ts'
import { detectFields } from './detectFields.ts'
import { insights, questionNames, questions } from './questions.ts'

const documentId = z.uuid()
export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('detect_fields'),
    payload: z.object({
      documentId,
      signerNames: z.array(z.string().max(200)).max(50).default([]),
    }),
  }),
  z.object({
    action: z.literal('insights'),
    payload: z.object({ workspaceId: z.uuid(), prompt: z.string().max(10_000) }),
  }),
  z.object({ action: z.enum(questionNames), payload: z.object({ documentId }) }),
])

/** Reads an agreement's own text for whoever works with it, and answers questions about it. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { action, payload } = await readBody(request, body)
  const asked = { signal: request.signal }
  const payerIn = (workspaceId: string) => ({
    userId: person.user.id,
    app: 'inkseal' as const,
    workspaceId,
  })

  if (action === 'insights') {
    const { workspaceId, prompt } = payload
    await requireWorkspaceRole(person, workspaceId)
    const payer = payerIn(workspaceId)
    const result = await askModel(host, { ...asked, ...insights, payer, input: [prompt] })
    return reply({ result })
  }

  const agreement = await readAgreement(person, host, payload.documentId)
  const payer = payerIn(agreement.workspace_id)
  if (action === 'detect_fields') {
    const result = await detectFields(host, agreement.file, payload.signerNames, {
      ...asked,
      payer,
    })
    return reply({ result })
  }
  const document = await openDocument(
    Buffer.from(agreement.file).toString('base64'),
    'application/pdf',
  )
  const unread = unreadOf(document)
  const result = await askModel<unknown>(host, {
    ...asked,
    ...questions[action],
    payer,
    input: [
      `Title: ${agreement.title}`,
      `Signers\n${agreement.signers}`,
      ...partsOf(document),
      ...(unread ? [`${unread} Call nothing missing that may stand on the others.`] : []),
    ],
  })
  return reply({ result: { ...(result as object), unread } })
}

/** With the caller's own rights: who can't see the agreement learns nothing of its file. */
async function readAgreement({ db }: Caller, host: FunctionHost, id: string) {
  const data = dataOf(
    await db
      .from('inkseal_documents')
      .select('title, file_url, workspace_id, inkseal_signers (name, role, order_position)')
      .eq('id', id)
      .maybeSingle(),
  )
  const path = pathOfFile(data?.file_url ?? null)
  if (!data || !path?.startsWith(`${data.workspace_id}/`)) {
    throw new Refusal(404, 'not_found', 'This agreement has no file, or is not open to you.')
  }
  const signers = data.inkseal_signers.map(({ name, role }) => `${name} (${role})`).join('\n')
  return { ...data, signers, file: await readAgreementFile(host, path) }
}
