import { z } from 'zod'
import { documentBody, openAsked, warningOf } from '../_shared/ai/askedDocument.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import {
  checkedEvidence,
  confidence,
  evidence,
  fieldShapes,
  readingRules,
} from '../_shared/ai/documentRecords.ts'
import { equityPayer, readingPlace } from '../_shared/ai/equityPayer.ts'
import { partsOf } from '../_shared/ai/readDocument.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const answer = z.object({
  instruments: z.array(
    z.object({
      ...fieldShapes('safe_note'),
      ...evidence,
      instrument_confidence: confidence.nullish(),
      notes: z.string().nullish().describe('What else matters about it, in a sentence'),
    }),
  ),
  confidence: confidence.nullish(),
  notes: z.string().nullish().describe('What a reader should know about the whole document'),
})

const task = `Read every SAFE and convertible note in the document, each with its investor.
${readingRules}`

/** So much of the text is sent back for people to look at. */
const mostShown = 20_000

export const body = documentBody.and(readingPlace)

/** The terms of the SAFEs and notes in a document, each with the passage that states it. */
export default async function extractSafe(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const payer = await equityPayer(person, asked)
  const document = await openAsked(asked)
  const input = partsOf(document)
  const found = await askModel(host, {
    signal: request.signal,
    payer,
    task,
    input: [`File: ${asked.fileName}`, ...input],
    answer,
  })

  const text = document.pictures.length > 0 ? '' : String(input[0] ?? '')
  const about = {
    model: host.env('AI_MODEL'),
    extraction_source: text ? { file: 'pdf', docx: 'docx', text: 'text' }[asked.shape] : 'pictures',
  }
  return reply({
    ...found,
    instruments: found.instruments.map((instrument) => checkedEvidence(instrument, document)),
    warning: warningOf(document),
    ...about,
    debug: {
      ...about,
      instrument_count: found.instruments.length,
      cleaned_text: text.slice(0, mostShown),
      cleaned_text_length: text.length,
      cleaned_text_truncated: text.length > mostShown,
    },
  })
}
