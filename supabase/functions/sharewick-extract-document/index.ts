import { z } from 'zod'
import { documentKinds, isDocumentKind } from '#lib/extraction/unifiedExtractionSchema.ts'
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

/** SAFEs and notes are read by a function of their own. */
const kinds = [
  'safe_or_note',
  ...Object.keys(documentKinds).filter((kind) => kind !== 'safe_note'),
  'unknown',
] as [string, ...string[]]

const classification = z.object({
  doc_kind: z
    .enum(kinds)
    .describe(
      'safe_or_note: any agreement whose money turns into shares later. funding_round: a term sheet or agreement of a priced round. option_grant: a grant of options, RSUs or restricted shares. valuation: an appraisal of the shares, such as a 409A report. unknown: anything else',
    ),
  doc_kind_confidence: confidence,
  overall_notes: z.string().nullish().describe('What a reader should know, in a sentence'),
})

const recordsOf = (kind: string) =>
  z.object({
    records: z.array(
      z.object({
        ...fieldShapes(kind),
        ...evidence,
        record_confidence: confidence.nullish(),
        field_notes: z.record(z.string(), z.string()).nullish().describe('Doubts, by field'),
        source_snippet: z.string().nullish().describe('The passage that states the record'),
        extra_notes: z.string().nullish().describe('What else matters about it, in a sentence'),
      }),
    ),
  })

export const body = documentBody.and(readingPlace)

/** Says what kind of document it is, and reads the records in it. */
export default async function extractDocument(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const payer = await equityPayer(person, asked)
  const document = await openAsked(asked)
  const input = [`File: ${asked.fileName}`, ...partsOf(document)]
  const found = await askModel(host, {
    signal: request.signal,
    payer,
    task: 'Say what kind of document this is.',
    input,
    answer: classification,
  })
  const { doc_kind: kind } = found
  if (!isDocumentKind(kind)) return reply(found)

  const { records } = await askModel(host, {
    signal: request.signal,
    payer,
    task: `Read every ${documentKinds[kind].label} in the document.\n${readingRules}`,
    input,
    answer: recordsOf(kind),
  })
  return reply({
    ...found,
    records: records.map((record) => checkedEvidence(record, document)),
    warning: warningOf(document),
  })
}
