import { z } from 'zod'
import { fileBody, pastedText } from '../_shared/ai/askedDocument.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { equityPayer, readingPlace } from '../_shared/ai/equityPayer.ts'
import { readDocument } from '../_shared/ai/readDocument.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const mode = z.literal('roster').optional()
export const body = z
  .union([fileBody.extend({ mode }), z.object({ text: pastedText, mode })])
  .and(readingPlace)

const text = z.string().nullish()
const number = z.number().nullish()
const day = text.describe('yyyy-mm-dd')
const percent = number.describe('20 means twenty percent')

const holder = {
  name: text,
  email: text,
  type: z.enum(['founder', 'angel', 'vc', 'employee', 'advisor', 'entity']).nullish(),
  nationality: text,
  id_number: text,
  date_of_birth: day,
  address: text,
}

const document = z.object({
  doc_kind: z
    .string()
    .describe(
      'passport, national_id, drivers_license, residency_permit, commercial_registration, articles, term_sheet, grant_letter or other',
    ),
  confidence: z.enum(['high', 'medium', 'low']),
  company: z
    .object({
      name: text,
      authorized_shares: number,
      par_value: number,
      jurisdiction: text,
      incorporation_date: day,
    })
    .nullish(),
  round: z
    .object({
      name: text,
      status: z.enum(['draft', 'open', 'closing', 'closed']).nullish(),
      raised_amount: number,
      pre_money_valuation: number,
      price_per_share: number,
      shares_issued: number,
      lead_investor: text,
      round_date: day,
      discount_percent: percent,
      valuation_cap: number,
    })
    .nullish(),
  grant: z
    .object({
      recipient_name: text,
      recipient_email: text,
      grant_date: day,
      shares_granted: number,
      strike_price: number,
      status: z.enum(['offered', 'accepted', 'vesting', 'fully_vested', 'exercised']).nullish(),
      vesting_start_date: day,
      vesting_period_months: number,
      cliff_months: number,
      vesting_schedule: z.enum(['monthly', 'quarterly', 'annual', 'cliff']).nullish(),
      exercise_window_days: number,
    })
    .nullish(),
  shareholder: z.object(holder).nullish(),
  shares_held: number,
  notes: text.describe('What else matters for a cap table, in one or two sentences'),
})

const roster = z.object({
  doc_kind: z.string(),
  confidence: z.enum(['high', 'medium', 'low']),
  shareholders: z.array(
    z.object({ ...holder, shares_held: number, share_class: text, invested_amount: number }),
  ),
})

const task = `Read a document about a company's equity or about a person who holds shares.
Give only what it says. Leave out a field that it doesn't state, and never work one out or guess it.`

/** What a document says about a company, a round, a grant or a holder. */
export default async function extractIdentity(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const payer = await equityPayer(person, asked)
  const input =
    'text' in asked
      ? [asked.text]
      : [`File: ${asked.fileName}`, ...(await readDocument(asked.fileBase64, asked.mimeType))]
  const asking = { payer, input, signal: request.signal }
  const answer = await (asked.mode === 'roster'
    ? askModel(host, { ...asking, task: `${task}\nList every holder it names.`, answer: roster })
    : askModel(host, { ...asking, task, answer: document }))
  return reply(answer)
}
