import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import {
  feedInstitutions,
  feedProvider,
  hasFeedAccount,
  requestConsent,
} from '../_shared/finance/bankFeed.ts'
import { planFeed } from '../_shared/finance/syncBankFeed.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.union([
  z.object({ country: z.string().regex(/^[A-Za-z]{2}$/) }),
  z.object({
    bank_account_id: z.guid(),
    institution_id: z.string().min(1).max(200),
    institution_name: z.string().max(200),
    /** Where the bank sends its customer back to. */
    redirect: z.url({ protocol: /^https?$/ }),
  }),
])

/** Lists the banks of a country, or asks one of them for permission to read an account. */
export default async function connectFeed(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const asked = await readBody(request, body)
  if ('country' in asked) {
    const isReady = hasFeedAccount(host)
    const institutions = isReady ? await feedInstitutions(host, asked.country.toLowerCase()) : []
    return reply({ isReady, institutions })
  }
  const bank = dataOf(
    await db
      .from('ledgra_bank_accounts')
      .select('id, company_id')
      .eq('id', asked.bank_account_id)
      .maybeSingle(),
  )
  const rights = bank && (await db.rpc('ledgra_my_capabilities', { p_company_id: bank.company_id }))
  if (!bank || !rights?.data?.includes('banking.edit')) {
    throw new Refusal(403, 'forbidden', "Your role in this company doesn't allow this.")
  }
  const id = crypto.randomUUID()
  const { institution_id, institution_name, redirect } = asked
  const consent = await requestConsent(host, { institution_id, redirect, reference: id })
  const service = asService(host)
  dataOf(
    await service.from('ledgra_bank_feed_connections').insert({
      id,
      company_id: bank.company_id,
      bank_account_id: bank.id,
      provider: feedProvider,
      institution_id,
      institution_name,
      consent_id: consent.id,
      link: consent.link ?? null,
    }),
  )
  // By then its customer has answered the bank.
  await planFeed(service, { id, company_id: bank.company_id }, new Date(Date.now() + 900_000))
  return reply({ id, link: consent.link })
}
