import { z } from 'zod'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

/** Whether the settings name an account with the service that reads banks. */
export const hasFeedAccount = ({ env }: Pick<FunctionHost, 'env'>): boolean =>
  Boolean(env('BANK_FEED_SECRET_ID') && env('BANK_FEED_SECRET_KEY'))

export const feedProvider = 'gocardless'

const Token = z.object({ access: z.string(), access_expires: z.number() })
const Institutions = z.array(z.object({ id: z.string(), name: z.string() }))
const Consent = z.object({ id: z.string(), link: z.string().optional() })
const ConsentState = z.object({ status: z.string(), accounts: z.array(z.string()) })
const Details = z.object({
  account: z.object({
    currency: z.string().optional(),
    iban: z.string().optional(),
  }),
})
const Booked = z.object({
  bookingDate: z.string().optional(),
  valueDate: z.string().optional(),
  transactionAmount: z.object({ amount: z.string(), currency: z.string() }),
  remittanceInformationUnstructured: z.string().optional(),
  remittanceInformationUnstructuredArray: z.array(z.string()).optional(),
  creditorName: z.string().optional(),
  debtorName: z.string().optional(),
  endToEndId: z.string().optional(),
})
const Transactions = z.object({ transactions: z.object({ booked: z.array(Booked) }) })

const known = new Map<string, { access: string; until: number }>()

/** One call of the service, in its own words where it refuses. */
async function ask<T>(
  host: FunctionHost,
  path: string,
  shape: z.ZodType<T>,
  { token, body }: { token?: string; body?: object } = {},
): Promise<T> {
  const server = host.env('BANK_FEED_SERVER') || 'https://bankaccountdata.gocardless.com'
  const response = await outgoingFetch(host, `${server}/api/v2/${path}`, {
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
    headers: {
      accept: 'application/json',
      ...(body && { 'content-type': 'application/json' }),
      ...(token && { authorization: `Bearer ${token}` }),
    },
  })
  const answer: unknown = await response.json().catch(() => undefined)
  if (!response.ok) {
    const { summary, detail } = (answer ?? {}) as Record<string, unknown>
    const reason = [summary, detail].find((text) => typeof text === 'string')
    throw new Refusal(
      response.status === 429 ? 429 : 502,
      'provider_failed',
      reason ? String(reason) : `The bank feed service answered ${response.status}.`,
    )
  }
  const read = shape.safeParse(answer)
  if (read.success) return read.data
  throw new Refusal(502, 'provider_failed', 'The bank feed service gave an unknown answer.')
}

async function signIn(host: FunctionHost): Promise<string> {
  if (!hasFeedAccount(host)) {
    throw new Refusal(422, 'provider_disabled', 'No account for bank feeds is set up.')
  }
  const secrets = {
    secret_id: host.env('BANK_FEED_SECRET_ID'),
    secret_key: host.env('BANK_FEED_SECRET_KEY'),
  }
  const key = `${host.env('BANK_FEED_SERVER')} ${secrets.secret_id} ${secrets.secret_key}`
  const open = known.get(key)
  if (open && open.until > Date.now()) return open.access
  const { access, access_expires } = await ask(host, 'token/new/', Token, { body: secrets })
  known.set(key, { access, until: Date.now() + (access_expires - 300) * 1000 })
  return access
}

/** The banks of a country that can be connected. */
export async function feedInstitutions(host: FunctionHost, country: string) {
  const token = await signIn(host)
  return ask(host, `institutions/?country=${encodeURIComponent(country)}`, Institutions, { token })
}

/** Asks for permission to read an account; the bank itself asks its customer behind the link. */
export async function requestConsent(
  host: FunctionHost,
  consent: { institution_id: string; redirect: string; reference: string },
) {
  return ask(host, 'requisitions/', Consent, { token: await signIn(host), body: consent })
}

/** How the service calls a permission that is given, refused, or over. */
const states: Record<string, string> = { LN: 'connected', EX: 'expired', RJ: 'error', SU: 'error' }

interface FeedAccount {
  currency: string
  iban?: string | null
  account_number?: string | null
}

const figures = (text: string | null | undefined) => text?.replace(/[^A-Z0-9]/gi, '').toUpperCase()

/** What the bank has booked on an account, once it may be read. */
export async function readFeed(host: FunctionHost, consentId: string, bank: FeedAccount) {
  const token = await signIn(host)
  const path = `requisitions/${encodeURIComponent(consentId)}/`
  const { status, accounts } = await ask(host, path, ConsentState, { token })
  const state = states[status] ?? 'pending'
  if (state !== 'connected') return { state, lines: [] }

  // A permission may cover several accounts; this one is known by its number, else by its currency.
  const numbers = [bank.iban, bank.account_number].map(figures).filter(Boolean)
  const described = await Promise.all(
    accounts.map(async (id) => ({
      id,
      ...(await ask(host, `accounts/${encodeURIComponent(id)}/details/`, Details, { token }))
        .account,
    })),
  )
  const inCurrency = described.filter(({ currency }) => !currency || currency === bank.currency)
  const account =
    described.find(({ iban }) => numbers.includes(figures(iban))) ??
    (inCurrency.length === 1 ? inCurrency[0] : undefined)
  if (!account) {
    throw new Refusal(
      422,
      'account_unknown',
      `The bank gave access to ${accounts.length} accounts. Enter the IBAN of this one, so that it can be told from the others.`,
    )
  }
  const { transactions } = await ask(
    host,
    `accounts/${encodeURIComponent(account.id)}/transactions/`,
    Transactions,
    { token },
  )
  const lines = transactions.booked.map((line) => {
    const amount = line.transactionAmount.amount
    const isOut = amount.startsWith('-')
    const text =
      line.remittanceInformationUnstructured ??
      line.remittanceInformationUnstructuredArray?.join(' ') ??
      ''
    return {
      date: line.bookingDate ?? line.valueDate,
      amount: amount.replace(/^[-+]/, ''),
      txn_type: isOut ? 'debit' : 'credit',
      description: [isOut ? line.creditorName : line.debtorName, text].filter(Boolean).join(' · '),
      reference: line.endToEndId === 'NOTPROVIDED' ? undefined : line.endToEndId,
    }
  })
  // The newest come first.
  return { state, lines: lines.filter(({ date }) => date).reverse() }
}
