import { Buffer } from 'node:buffer'
import { z } from 'zod'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { openDocument, partsOf } from '../_shared/ai/readDocument.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'
import { questionNames, questions } from './questions.ts'

const text = z.string().max(200_000)
const mostFiles = 5

export const body = z.union([
  z.object({
    action: z.literal('review_contract'),
    workspaceId: z.uuid(),
    payload: z.object({ contractId: z.uuid() }),
  }),
  z.object({
    action: z.enum(questionNames).exclude(['review_contract']),
    workspaceId: z.uuid(),
    /** Texts by their names: "title", "body", "content" and the like. */
    payload: z.record(z.string().max(100), text),
  }),
])

/** Reads contracts and clauses for those who work on them, and answers questions about them. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { action, workspaceId, payload } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const contract =
    action === 'review_contract'
      ? await readContract(person, host, workspaceId, payload.contractId ?? '')
      : undefined
  const result = await askModel<unknown>(host, {
    ...questions[action],
    input: contract?.input ?? Object.entries(payload).map(([name, value]) => `${name}: ${value}`),
    payer: { userId: person.user.id, app: 'pactora', workspaceId },
    signal: request.signal,
  })
  if (!contract) return reply({ result })
  // Who approves a contract depends on its risk, so nobody writes or withholds what was found.
  const found = result as z.infer<typeof questions.review_contract.answer>
  const isNoted = dataOf(
    await asService(host).rpc('pactora_note_risk', { ...contract.read, p_risk: found.risk_score }),
  )
  return reply({ result: isNoted ? found : { ...found, is_outdated: true } })
}

/** A contract as its caller may read it, its text or else the file that it came as, and how to tell it from a later one. */
async function readContract({ db }: Caller, host: FunctionHost, workspace_id: string, id: string) {
  const contract = dataOf(
    await db
      .from('pactora_contracts')
      .select('title, revision')
      .match({ id, workspace_id })
      .maybeSingle(),
  )
  if (!contract) throw new Refusal(404, 'not_found', 'This contract is not open to you.')
  const document = dataOf(
    await db
      .from('scrivana_documents')
      .select('content, variables, content_revision')
      .match({ record_table: 'pactora_contracts', record_id: id })
      .maybeSingle(),
  )
  const title = `Title: ${contract.title}`
  const read = {
    p_contract_id: id,
    p_revision: contract.revision,
    p_text_revision: (document?.content_revision ?? null) as number,
  }
  if (document?.content) {
    const filled = fillIn(
      document.content as unknown as RichDocument,
      document.variables as Variables,
    )
    const { text: words } = docText(filled)
    if (words.trim()) return { read, input: [title, words.slice(0, 200_000)] }
  }
  const files = dataOf(
    await db
      .from('pactora_attachments')
      .select('file_key, file_type, kind')
      .eq('contract_id', id)
      .in('kind', ['contract', 'signed'])
      .order('kind')
      .order('created_at', { ascending: false })
      .limit(mostFiles + 1),
  )
  // Any of the files that came as the contract may be the one that is signed. A scan says what was signed on paper.
  const own = files.filter(({ kind }) => kind === 'contract')
  if (files.length === 0) {
    throw new Refusal(
      422,
      'no_text',
      'This contract has neither a text nor a file that could be read.',
    )
  }
  if (own.length > mostFiles) {
    throw new Refusal(422, 'too_many_files', `At most ${mostFiles} files of a contract are read.`)
  }
  const input: Parameters<typeof askModel>[1]['input'] = [title]
  for (const file of own.length > 0 ? own : files.slice(0, 1)) {
    const path = `${workspace_id}/pactora/${file.file_key}`
    const url = presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 300 })
    const stored = await host.fetch(url)
    if (!stored.ok) throw new Refusal(404, 'not_found', 'The contract’s file could not be read.')
    const bytes = Buffer.from(await stored.arrayBuffer())
    const opened = await openDocument(bytes.toString('base64'), file.file_type ?? 'application/pdf')
    input.push(...partsOf(opened))
  }
  return { read, input }
}
