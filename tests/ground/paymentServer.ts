import { openJsonServer } from './jsonServer.ts'

interface Payment {
  id: string
  charge: string
  amount: number
  currency: string
  returned: number
  dispute?: 'needs_response' | 'lost' | 'won'
  at: number
}

interface Session {
  id: string
  purchase: string
  amount: number
  currency: string
  success: string
  status: 'open' | 'complete' | 'expired'
  payment?: Payment
}

interface Transfer {
  id: string
  group: string
  metadata: { part: string }
  amount: number
  account: string
  charge: string
}

/**
 * A payment service on this machine. It keeps accounts of its own, by which tests measure ours, and remembers a wish's
 * key as long as the real one does: until `forget`.
 */
export async function openPaymentServer() {
  const sessions = new Map<string, Session>()
  const payments = new Map<string, Payment>()
  const transfers: Transfer[] = []
  let answers = new Map<string, unknown>()
  let isDown = false
  let count = 0
  const next = (kind: string) => `${kind}_${++count}`
  /** Answers that never arrive, though the wish was done. */
  const lost = new Set<string>()

  const paymentShown = ({ id, charge, amount, currency, returned, dispute }: Payment) => ({
    id,
    latest_charge: {
      id: charge,
      amount,
      currency,
      amount_refunded: returned,
      disputed: Boolean(dispute),
    },
  })
  const shown = ({ id, status, payment }: Session) => ({
    id,
    status,
    url: `http://pay.test/${id}`,
    payment_status: payment ? 'paid' : 'unpaid',
    payment_intent: payment && paymentShown(payment),
  })

  function wish(path: string, form: URLSearchParams): unknown {
    const text = (name: string) => form.get(name) ?? ''
    if (path === 'checkout/sessions') {
      const session: Session = {
        id: next('cs'),
        purchase: text('client_reference_id'),
        amount: Number(text('line_items[0][price_data][unit_amount]')),
        currency: text('line_items[0][price_data][currency]'),
        success: text('success_url'),
        status: 'open',
      }
      sessions.set(session.id, session)
      return shown(session)
    }
    if (path === 'refunds') {
      const payment = payments.get(text('payment_intent'))
      if (!payment || payment.returned > 0 || payment.dispute === 'needs_response') throw 400
      payment.returned = payment.amount
      payment.at = Date.now()
      return { id: next('re') }
    }
    if (path === 'transfers') {
      const payment = [...payments.values()].find(
        ({ charge }) => charge === text('source_transaction'),
      )
      const made = {
        id: next('tr'),
        group: text('transfer_group'),
        metadata: { part: text('metadata[part]') },
        amount: Number(text('amount')),
        account: text('destination'),
        charge: text('source_transaction'),
      }
      const isOfSale = [...sessions.values()].some(
        ({ purchase, payment: paid }) => paid === payment && purchase === made.group,
      )
      if (!payment || !isOfSale || made.amount > payment.amount || made.amount <= 0) throw 400
      transfers.push(made)
      return { id: made.id }
    }
    if (path === 'accounts') return { id: next('acct') }
    if (path === 'account_links') return { url: 'http://pay.test/onboarding' }
    throw 404
  }

  const lists: Record<string, (query: URLSearchParams) => object[]> = {
    refunds: (query) =>
      [...payments.values()]
        .filter(({ returned, at }) => returned && at / 1000 >= Number(query.get('created[gte]')))
        .map(({ id }) => ({ id: `re_${id}`, payment_intent: id })),
    disputes: (query) =>
      [...payments.values()]
        .filter(({ dispute, charge }) => dispute && charge === (query.get('charge') ?? charge))
        .map(({ id, dispute }) => ({ id: `dp_${id}`, payment_intent: id, status: dispute })),
    transfers: (query) => transfers.filter(({ group }) => group === query.get('transfer_group')),
  }

  const server = await openJsonServer(({ method, path, query, headers, text }) => {
    if (isDown) throw 500
    const place = path.replace('/v1/', '')
    if (method === 'POST') {
      const key = `${place} ${headers['idempotency-key']}`
      const answer = answers.get(key) ?? wish(place, new URLSearchParams(text))
      answers.set(key, answer)
      if (lost.delete(place)) throw 500
      return answer
    }
    const list = lists[place]
    if (list) return { data: list(query), has_more: false }
    if (place === 'balance') return { available: [{ currency: 'usd' }, { currency: 'jpy' }] }
    const [kind, id = ''] = [place.replace(/\/[^/]+$/, ''), place.split('/').at(-1)]
    if (kind === 'accounts') {
      return { id, charges_enabled: true, payouts_enabled: true, default_currency: 'usd' }
    }
    const session = kind === 'checkout/sessions' && sessions.get(id)
    if (!session) throw 404
    return shown(session)
  })

  return {
    ...server,
    settings: {
      STRIPE_SECRET_KEY: 'sk_test',
      STRIPE_SERVER: server.url,
      ALLOW_LOCAL_CALLS: 'true',
    },
    sessions,
    payments,
    transfers,
    /** The buyer pays on the page that the session opened. Gives the message that the service would send. */
    pay(purchase: string) {
      const session = [...sessions.values()].find(
        (each) => each.purchase === purchase && !each.payment,
      )!
      const { amount, currency } = session
      session.status = 'complete'
      session.payment = {
        id: next('pi'),
        charge: next('ch'),
        amount,
        currency,
        returned: 0,
        at: Date.now(),
      }
      payments.set(session.payment.id, session.payment)
      return { data: { object: { id: session.id, client_reference_id: purchase } } }
    },
    /** The buyer's bank takes the money back, or gives it again. */
    dispute(payment: Payment, state: Payment['dispute']) {
      payment.dispute = state
      return { data: { object: { id: 'dp', payment_intent: payment.id } } }
    },
    /** The next answer to such a wish is lost on its way. */
    lose: (path: string) => lost.add(path),
    /** A day has passed. */
    forget: () => {
      answers = new Map()
    },
    setDown: (down: boolean) => {
      isDown = down
    },
  }
}
