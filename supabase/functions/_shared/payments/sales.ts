import { isOwnPage } from '#lib/ownPages.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'
import { changedPayments, factsOf, giveBack, sellerState, transfer } from './stripe.ts'

/**
 * Where the payment page leads back to: a place of ours, in the window that sent people there. A window of the desktop
 * is opened by a page that the browser can reach.
 */
export function wayBack(host: FunctionHost, window: string, place: string): string {
  if (!isOwnPage(window, [host.env('PAGE_URL'), host.env('SUPABASE_URL')])) {
    throw new Refusal(400, 'invalid_request', 'The payment page can’t lead back to this address.')
  }
  const link = new URL(place, window)
  if (link.protocol.startsWith('http')) return link.href
  const page = new URL('/signed-in', requiredEnv(host, 'PAGE_URL'))
  page.hash = encodeURIComponent(link.href)
  return page.href
}

/** Calls a database function whose refusals are written for people. */
export const allowed = <Data>({
  data,
  error,
}: {
  data: Data
  error: unknown
}): NonNullable<Data> => {
  if (error) throw databaseRefusal(error)
  return data as NonNullable<Data>
}

/** Brings a sale in line with what the payment service says of it, and answers with what is left to do. */
async function readSale(host: FunctionHost, p_id: string, session: string) {
  const p_facts = await factsOf(host, session)
  const next = dataOf(await asService(host).rpc('settle_patternly_purchase', { p_id, p_facts }))
  return { ...p_facts, next }
}

/** The same, and gives the money back where that is due. True while the sale may still change soon. */
export async function settleSale(host: FunctionHost, purchaseId: string): Promise<boolean> {
  const sale = dataOf(
    await asService(host)
      .from('patternly_purchases')
      .select('id, session_id')
      .eq('id', purchaseId)
      .maybeSingle(),
  )
  if (!sale?.session_id) return false
  const { state, payment, next } = await readSale(host, sale.id, sale.session_id)
  if (next !== 'refund') return state === 'open'
  await giveBack(host, { id: sale.id, payment: payment ?? '' })
  return (await readSale(host, sale.id, sale.session_id)).next === 'refund'
}

/**
 * Looks for what became of older payments, since the messages about that may never have come. Money that is due back goes
 * by itself: one buyer whom the service refuses it would hold up what all sellers get.
 */
export async function followPayments(host: FunctionHost, since: number): Promise<void> {
  const payments = await changedPayments(host, since)
  const db = asService(host)
  for (const payment of payments) {
    const sale = dataOf(
      await db
        .from('patternly_purchases')
        .select('id, session_id')
        .eq('payment_id', payment)
        .maybeSingle(),
    )
    if (!sale?.session_id) continue
    const { next } = await readSale(host, sale.id, sale.session_id)
    if (next === 'refund') dataOf(await db.rpc('wake_patternly_sale', { p_id: sale.id }))
  }
}

/** Transfers what a payout claimed and nobody has sent yet. */
export async function sendPayout(host: FunctionHost, payoutId: string): Promise<void> {
  const db = asService(host)
  const payout = dataOf(
    await db
      .from('patternly_payouts')
      .select('workspace_id, currency, status')
      .eq('id', payoutId)
      .maybeSingle(),
  )
  if (payout?.status !== 'processing') return
  const { account_id } = dataOf(
    await db
      .from('patternly_payment_accounts')
      .select('account_id')
      .eq('workspace_id', payout.workspace_id)
      .single(),
  )
  const parts = dataOf(
    await db
      .from('patternly_payout_parts')
      .select(
        'id, sent_minor, earning:patternly_earnings!inner(purchase:patternly_purchases!inner(id, charge_id))',
      )
      .eq('payout_id', payoutId)
      .gt('sent_minor', 0)
      .is('transfer_id', null)
      .order('id'),
  )
  const refusals: Refusal[] = []
  for (const { id, sent_minor, earning } of parts) {
    try {
      const transferId = await transfer(host, {
        id,
        amount: sent_minor,
        currency: payout.currency,
        account: account_id,
        sale: earning.purchase.id,
        charge: earning.purchase.charge_id ?? '',
      })
      dataOf(await db.rpc('keep_patternly_transfer', { p_part_id: id, p_transfer_id: transferId }))
    } catch (error) {
      // One that the service refuses holds up no other.
      if (!(error instanceof Refusal) || error.code !== 'payment_service') throw error
      refusals.push(error)
    }
  }
  if (refusals[0]) throw refusals[0]
}

/** Reads how a seller's account stands, and keeps that. */
export async function refreshSeller(host: FunctionHost, workspaceId: string) {
  const db = asService(host)
  const account = dataOf(
    await db
      .from('patternly_payment_accounts')
      .select('account_id')
      .eq('workspace_id', workspaceId)
      .maybeSingle(),
  )
  if (!account) return undefined
  const state = {
    ...(await sellerState(host, account.account_id)),
    checked_at: new Date().toISOString(),
  }
  dataOf(await db.from('patternly_payment_accounts').update(state).eq('workspace_id', workspaceId))
  return { ...account, ...state }
}
