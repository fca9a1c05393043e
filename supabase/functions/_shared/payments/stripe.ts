import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { Refusal } from '../reply.ts'

type Value = string | number | boolean | undefined | Fields | Value[]
interface Fields {
  [name: string]: Value
}

/** The answers are read as this version of the service gives them, whatever the account is set to. */
const version = '2024-11-20.acacia'

export const canTakePayments = (host: Pick<FunctionHost, 'env'>): boolean =>
  Boolean(host.env('STRIPE_SECRET_KEY'))

/** "line_items[0][quantity]=1", as the service reads forms. */
function written(value: Value, key = ''): [string, string][] {
  if (value === undefined) return []
  if (typeof value !== 'object') return [[key, String(value)]]
  return Object.entries(value).flatMap(([name, inner]) =>
    written(inner as Value, key ? `${key}[${name}]` : name),
  )
}

/**
 * Asks the payment service. With a `key`, the same wish sent twice within a day has one effect; what may be older is
 * looked up first.
 */
async function ask(
  host: FunctionHost,
  path: string,
  { fields = {}, key }: { fields?: Fields; key?: string } = {},
): Promise<Record<string, unknown>> {
  const secret = host.env('STRIPE_SECRET_KEY')
  if (!secret) {
    throw new Refusal(503, 'not_set_up', 'Payments are not set up. Templates can only be free.')
  }
  const server = host.env('STRIPE_SERVER') || 'https://api.stripe.com'
  const form = new URLSearchParams(written(fields)).toString()
  const isWish = key !== undefined
  const response = await outgoingFetch(
    host,
    `${server}/v1/${path}${isWish || !form ? '' : `?${form}`}`,
    {
      method: isWish ? 'POST' : 'GET',
      headers: {
        authorization: `Bearer ${secret}`,
        'stripe-version': version,
        ...(isWish && {
          'content-type': 'application/x-www-form-urlencoded',
          'idempotency-key': key,
        }),
      },
      ...(isWish && { body: form }),
    },
  )
  const answer = readObject(await response.json().catch(() => undefined))
  if (response.ok) return answer
  const reason = readText(readObject(answer.error).message, '')
  console.error(`The payment service answered ${response.status}: ${reason}`)
  throw new Refusal(502, 'payment_service', 'The payment service didn’t do this. Try again later.')
}

export interface Sale {
  id: string
  title: string
  amount: number
  currency: string
}

/** The page on which a sale is paid. */
export async function openCheckout(
  host: FunctionHost,
  { id, title, amount, currency }: Sale,
  { success, cancel, email }: { success: string; cancel: string; email?: string },
): Promise<{ sessionId: string; url: string }> {
  const session = await ask(host, 'checkout/sessions', {
    // The way back is part of the wish.
    key: `${id} ${success}`,
    fields: {
      mode: 'payment',
      client_reference_id: id,
      customer_email: email,
      success_url: success,
      cancel_url: cancel,
      line_items: [
        {
          quantity: 1,
          price_data: {
            currency: currency.toLowerCase(),
            unit_amount: amount,
            product_data: { name: title },
          },
        },
      ],
      payment_intent_data: { transfer_group: id },
      // Nobody pays in another currency than the one asked for.
      adaptive_pricing: { enabled: false },
      metadata: { purchase: id },
    },
  })
  return { sessionId: readText(session.id, ''), url: readText(session.url, '') }
}

/** What became of a sale, as `settle_patternly_purchase` takes it. */
export async function factsOf(host: FunctionHost, sessionId: string) {
  const session = await ask(host, `checkout/sessions/${encodeURIComponent(sessionId)}`, {
    fields: { expand: ['payment_intent.latest_charge'] },
  })
  if (session.payment_status !== 'paid') {
    return { state: session.status === 'expired' ? 'ended' : 'open' }
  }
  const payment = readObject(session.payment_intent)
  const charge = readObject(payment.latest_charge)
  const amount = readNumber(charge.amount, 0)
  const dispute = charge.disputed === true && (await disputeOf(host, readText(charge.id, '')))
  return {
    state: 'paid',
    payment: readText(payment.id, ''),
    charge: readText(charge.id, ''),
    amount,
    currency: readText(charge.currency, '').toUpperCase(),
    // Whoever's bank took the money back has it, as after a refund.
    returned: dispute === 'lost' ? amount : readNumber(charge.amount_refunded, 0),
    disputed: dispute === 'open',
  }
}

async function disputeOf(host: FunctionHost, charge: string): Promise<'open' | 'lost' | 'won'> {
  const { data } = await ask(host, 'disputes', { fields: { charge, limit: 100 } })
  const states = readList(data).map((dispute) => readText(readObject(dispute).status, ''))
  if (states.includes('lost')) return 'lost'
  const isWon = states.every((state) => state === 'won' || state === 'warning_closed')
  return states.length > 0 && isWon ? 'won' : 'open'
}

export const giveBack = (host: FunctionHost, { id, payment }: { id: string; payment: string }) =>
  ask(host, 'refunds', { key: `refund ${id}`, fields: { payment_intent: payment } })

/** Payments that somebody disputed or got back lately, by their ids: messages about them may have been lost. */
export async function changedPayments(host: FunctionHost, since: number): Promise<Set<string>> {
  const lately = async (what: 'disputes' | 'refunds', from: number) => {
    const found: string[] = []
    let after: string | undefined
    for (;;) {
      const created = { gte: Math.floor(from / 1000) }
      const { data, has_more } = await ask(host, what, {
        fields: { created, limit: 100, starting_after: after },
      })
      const rows = readList(data).map(readObject)
      found.push(...rows.map(({ payment_intent }) => readText(payment_intent, '')))
      after = readText(rows.at(-1)?.id, '')
      if (has_more !== true || !after) return found
    }
  }
  const day = 86_400_000
  return new Set([
    ...(await lately('refunds', since)),
    // A dispute is decided long after it began.
    ...(await lately('disputes', since - 120 * day)),
  ])
}

interface Transfer {
  /** Of the part of a payout that it pays. */
  id: string
  amount: number
  currency: string
  account: string
  /** The sale out of which it is paid, and what was taken for it. */
  sale: string
  charge: string
}

/** Pays a seller out of one of their sales, once: an earlier attempt whose answer was lost is found again. */
export async function transfer(
  host: FunctionHost,
  { id, amount, currency, account, sale, charge }: Transfer,
): Promise<string> {
  // A transfer belongs to the group of the payment that it comes out of.
  const { data } = await ask(host, 'transfers', { fields: { transfer_group: sale, limit: 100 } })
  const known = readList(data)
    .map(readObject)
    .find(({ metadata }) => readObject(metadata).part === id)
  if (known) return readText(known.id, '')
  const made = await ask(host, 'transfers', {
    key: id,
    fields: {
      amount,
      currency: currency.toLowerCase(),
      destination: account,
      source_transaction: charge,
      transfer_group: sale,
      metadata: { part: id },
    },
  })
  return readText(made.id, '')
}

export async function openSellerAccount(host: FunctionHost, workspaceId: string): Promise<string> {
  const account = await ask(host, 'accounts', {
    key: `account ${workspaceId}`,
    fields: {
      type: 'express',
      capabilities: { card_payments: { requested: true }, transfers: { requested: true } },
      metadata: { workspace: workspaceId },
    },
  })
  return readText(account.id, '')
}

/** The page on which a seller says who they are. */
export async function onboardingPage(
  host: FunctionHost,
  account: string,
  { back, again }: { back: string; again: string },
): Promise<string> {
  const link = await ask(host, 'account_links', {
    key: crypto.randomUUID(),
    fields: { account, return_url: back, refresh_url: again, type: 'account_onboarding' },
  })
  return readText(link.url, '')
}

/** Where money is written with other than two decimals, amounts would be wrong by a hundred. */
const hasTwoDecimals = (currency: string) =>
  new Intl.NumberFormat('en', { style: 'currency', currency }).resolvedOptions()
    .maximumFractionDigits === 2

export async function sellerState(host: FunctionHost, account: string) {
  const [seller, balance] = await Promise.all([
    ask(host, `accounts/${encodeURIComponent(account)}`),
    ask(host, 'balance'),
  ])
  const held = readList(balance.available).map((part) =>
    readText(readObject(part).currency, '').toUpperCase(),
  )
  return {
    charges_enabled: seller.charges_enabled === true,
    payouts_enabled: seller.payouts_enabled === true,
    default_currency: readText(seller.default_currency, '').toUpperCase() || null,
    // Sales in others would be changed into these, and couldn't be passed on as they were paid.
    currencies: [...new Set(held)].filter(
      (code) => /^[A-Z]{3}$/.test(code) && hasTwoDecimals(code),
    ),
  }
}
