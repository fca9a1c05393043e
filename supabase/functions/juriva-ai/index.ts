/*
 * Answers a lawyer's request in one of four ways: research and tools ask a model, a check compares
 * a document with requirements, and a search looks for words without a model. The caller is
 * identified and their right to the practice checked before any source is read. What the model
 * returns is then held against the texts it was given: quotes must stand in their source, and
 * decisions it names must occur in the material. Claims that fail are dropped, while a tool's text
 * is returned with its doubtful names listed.
 */
import { z } from 'zod'
import { decisionsIn, standsIn } from '#lib/legal/decisions.ts'
import { askedWords, bestPassage } from '#lib/legal/passages.ts'
import { capitalize } from '#lib/text.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requirePractice } from '../_shared/legal/requirePractice.ts'
import { readPaper, readSources } from '../_shared/legal/sources.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'
import { compliance, research, toolNames, tools } from './questions.ts'

const words = z.string().trim().max(1000)
/**
 * Shared by research and search, so both accept the same question and read the same sources.
 */
const question = {
  workspaceId: z.uuid(),
  question: z.string().trim().min(1).max(10_000),
  /** Whose papers are read as well; those of no other. */
  matterId: z.uuid().optional(),
}

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('research'), ...question }),
  /** Looks for the question's words in the same sources, without a model. */
  z.object({ action: z.literal('search'), ...question }),
  z.object({
    action: z.literal('tool'),
    workspaceId: z.uuid(),
    tool: z.enum(toolNames),
    input: z.string().max(100_000),
    documentId: z.uuid().optional(),
  }),
  z.object({
    action: z.literal('check'),
    workspaceId: z.uuid(),
    documentId: z.uuid(),
    /** Without any, the document is only opened, as before the first step. */
    requirements: z
      .array(
        z.object({
          requirement: words,
          category: words,
          severity: z.enum(['high', 'medium', 'low']),
          /** What the practice itself says of it. */
          details: z.string().max(10_000).optional(),
          remediation: z.string().max(10_000).optional(),
        }),
      )
      .max(100),
    /** With the last step: everything that the document was read for. */
    readFor: z.array(words).max(1000).optional(),
  }),
])

/** Reads a practice's own sources and papers for its lawyers. What no source carries is never passed off as if one did. */
export default async function ai(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  // Has to come before the branches below, as each of them reads papers or calls a model on behalf
  // of this workspace.
  await requirePractice(person, asked.workspaceId)
  const call = {
    payer: { userId: person.user.id, app: 'juriva' as const, workspaceId: asked.workspaceId },
    signal: request.signal,
  }
  // Tells of an answer only where it belongs to a record: the document for a tool, the matter for
  // research. Both call it after the model has answered, so a failed call leaves no notice.
  const tellOfAnswer = async (recordId: string | undefined, words: string) => {
    if (!recordId) return
    dataOf(
      await asService(host).rpc('juriva_tell_of_answer', {
        p_workspace_id: asked.workspaceId,
        p_record_id: recordId,
        p_reader: person.user.id,
        p_asked: words,
      }),
    )
  }
  if (asked.action === 'check') return reply(await check(person, host, asked, call))

  if (asked.action === 'tool') {
    const paper = asked.documentId && (await readPaper(person, asked.documentId)).text
    // Drops a missing document and blank text, so either the typed input or the paper is enough on
    // its own.
    const input = [asked.input, paper].filter((text) => typeof text === 'string' && text.trim())
    if (input.length === 0) throw new Refusal(422, 'no_text', 'There is nothing to work on yet.')
    const answer = z.object({ text: z.string().describe('Markdown') })
    const { text } = await askModel(host, {
      ...call,
      task: tools[asked.tool],
      input: input as string[],
      answer,
    })
    await tellOfAnswer(asked.documentId, capitalize(asked.tool.replaceAll('_', ' ')))
    const material = input.join('\n')
    // The person's own input counts as material, so a decision they typed themselves is not
    // reported. The text is returned whole, with the doubtful names beside it.
    const unverified = decisionsIn(text).filter((name) => !standsIn(name, material))
    return reply({ text, unverified })
  }

  const sources = await readSources(person, asked)
  if (asked.action === 'search') {
    const sought = askedWords(asked.question)
    const found = sources.flatMap(({ text, title, ...source }) => {
      // The title is tried only when the text has no fitting passage.
      const quote = bestPassage(text, sought) ?? bestPassage(title, sought)
      // The full text is left out of the hit; the quote goes in its place.
      return quote ? [{ ...source, title, quote }] : []
    })
    return reply({ found: found.slice(0, 20) })
  }
  const { claims, unverified } = await askModel(host, {
    ...call,
    ...research,
    input: [
      `Question: ${asked.question}`,
      ...sources.map(({ id, title, text }) => `Source ${id}: ${title}\n${text}`),
    ],
  })
  await tellOfAnswer(asked.matterId, asked.question)
  // The model refers to sources by the ids written into its input, and this map leads back from
  // them to the texts.
  const known = new Map(sources.map((source) => [source.id, source]))
  const strays: { name: string; why: string }[] = []
  const carried = claims.flatMap(({ text, sources: named }) => {
    // A quote counts only if it stands in the very source it is credited to. Of three quotes with
    // one not found, the claim goes on with two.
    const proven = named.filter(({ id, quote }) => standsIn(quote, known.get(id)?.text ?? ''))
    const material = proven
      .map(({ id }) => `${known.get(id)!.title}\n${known.get(id)!.text}`)
      .join('\n')
    // Looks in the proven sources alone, titles included. A decision that occurs just in another
    // source counts as invented for this claim.
    const invented = decisionsIn(text).filter((name) => !standsIn(name, material))
    if (proven.length > 0 && invented.length === 0) return [{ text, sources: proven }]
    // The claim goes along as the reason, so the reader can see where the name came up.
    strays.push(...invented.map((name) => ({ name, why: text })))
    return []
  })
  return reply({
    claims: carried,
    unverified: [...unverified, ...strays],
    sources: sources.map(({ id, kind, title, record }) => ({ id, kind, title, record })),
  })
}

async function check(
  person: Caller,
  host: FunctionHost,
  { documentId, requirements, readFor }: Extract<z.infer<typeof body>, { action: 'check' }>,
  call: Pick<Parameters<typeof askModel>[1], 'payer' | 'signal'>,
) {
  const { title, text } = await readPaper(person, documentId)
  // Refused before the model is asked and before any findings are stored.
  if (!text.trim()) throw new Refusal(422, 'no_text', 'This document has no text yet.')
  // With no requirements the model is not called, and the steps below run on empty lists.
  const { findings } =
    requirements.length > 0
      ? await askModel(host, {
          ...call,
          ...compliance,
          input: [
            requirements
              .map(({ requirement, details }, n) =>
                [`${n + 1}. ${requirement}`, details].filter(Boolean).join(': '),
              )
              .join('\n'),
            `Document: ${title}\n${text}`,
          ],
        })
      : { findings: [] }
  const rows = requirements.map((requirement, n) => {
    // Matched by the number written into the model's input, which starts at 1, and not by place:
    // the requirement at index 2 looks for number 3. If a number comes twice, the first finding
    // counts.
    const found = findings.find(({ number }) => number === n + 1)
    // A quote that does not stand in the document is treated as no quote at all.
    const quote = found?.quote && standsIn(found.quote, text) ? found.quote : null
    // Without words of the document that show it, nothing is taken for met.
    if (!found || (!quote && found.status !== 'non-compliant')) {
      const details = 'No passage of the document could be shown for this. Read it yourself.'
      // The order matters: the practice's own remediation replaces the null where it has one,
      // while the status, details and quote that follow replace whatever came before.
      return { remediation: null, ...requirement, status: 'warning', details, quote: null }
    }
    const { status, details } = found
    // The practice's own advice goes before the model's, and a requirement that is met needs none.
    const remediation =
      status === 'compliant' ? null : (requirement.remediation ?? found.remediation ?? null)
    return { ...requirement, status, details, quote, remediation }
  })
  // Opening a document without requirements stores nothing. A list of what it was read for is
  // stored even when this step has no findings.
  if (rows.length > 0 || readFor) {
    dataOf(
      await asService(host).rpc('juriva_keep_findings', {
        p_document_id: documentId,
        p_reader: person.user.id,
        p_findings: rows,
        p_read_for: readFor,
      }),
    )
  }
  return { count: rows.length }
}
