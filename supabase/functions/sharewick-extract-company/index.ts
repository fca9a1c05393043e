import { z } from 'zod'
import { fileBody, pastedText, warningOf } from '../_shared/ai/askedDocument.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import {
  checkedEvidence,
  checkedQuotations,
  evidence,
  readingRules,
} from '../_shared/ai/documentRecords.ts'
import { equityPayer, readingPlace } from '../_shared/ai/equityPayer.ts'
import { type OpenedDocument, openDocument, partsOf } from '../_shared/ai/readDocument.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.union([fileBody, z.object({ text: pastedText })]).and(readingPlace)

const text = z.string().nullish()
const number = z.number().nullish()
const origin = {
  source_snippet: text.describe('The passage that names it, word for word'),
  source_page: number,
}

const company = z.object({
  company: z
    .object({
      name: text,
      description: text.describe('What it does, in a sentence'),
      authorized_shares: number,
      jurisdiction: text,
      incorporation_date: text.describe('yyyy-mm-dd'),
      par_value: number,
    })
    .nullish(),
  share_classes: z
    .array(
      z.object({
        name: text,
        class_type: z.enum(['common', 'preferred', 'option_pool']).nullish(),
        authorized_shares: number,
        price_per_share: number,
        votes_per_share: number,
        liquidation_preference: number.describe('A multiple of the price: 1 for once'),
        ...origin,
      }),
    )
    .nullish(),
  founders: z.array(
    z.object({
      name: z.string(),
      email: text,
      type: z.enum(['founder', 'angel', 'vc', 'employee', 'advisor', 'entity']).nullish(),
      shares: number,
      ...origin,
    }),
  ),
  ...evidence,
})

const task = `Read a document about a company: its particulars, its classes of shares, and everyone who holds shares, under "founders".
Name the sources and the confidence of the company's particulars by field.
${readingRules}`

/** What a company's papers say of it, of its shares and of who holds them. */
export default async function extractCompany(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const payer = await equityPayer(person, asked)
  const document: OpenedDocument =
    'text' in asked
      ? { pages: [asked.text], pictures: [], isCut: false }
      : await openDocument(asked.fileBase64, asked.mimeType)
  const input = [...('fileName' in asked ? [`File: ${asked.fileName}`] : []), ...partsOf(document)]
  const found = await askModel(host, {
    signal: request.signal,
    payer,
    task,
    input,
    answer: company,
  })
  return reply({
    ...checkedEvidence(found, document),
    share_classes: checkedQuotations(found.share_classes ?? [], document),
    founders: checkedQuotations(found.founders, document),
    warning: warningOf(document),
  })
}
