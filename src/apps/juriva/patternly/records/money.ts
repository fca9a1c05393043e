/*
 * Handles the money around templates: the account a workspace is paid through, its earnings and
 * payouts, and the purchases it made. Connecting an account opens an outside page in a new tab,
 * and that page is told which address to lead back to; the checkout in market.ts does the same.
 * After a payment, followPurchase asks how it went and has the purchases read again.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

/** What the payment page leads back to: this very window, or the web address that it was opened at. */
export const ownWindow = () => (location.origin === 'null' ? location.href : location.origin)

/**
 * Takes in two columns that ConnectAccount leaves out, workspace_id and checked_at.
 */
const accountColumns =
  'workspace_id, charges_enabled, payouts_enabled, default_currency, currencies, checked_at'
export type ConnectAccount = Pick<
  Row<'patternly_payment_accounts'>,
  'charges_enabled' | 'payouts_enabled' | 'default_currency' | 'currencies'
>

/** The account that is paid, as the payment service knows it now, and whether there are payments at all. */
export const connectAccount = (workspaceId: string | undefined) =>
  tableQuery<{ isSetUp: boolean; account: ConnectAccount | null }>({
    key: ['patternly-connect-account', workspaceId ?? null],
    tables: ['patternly_payment_accounts'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // Comes before the read below, so that whatever this call updates in the table is already in
      // the row. The other way round, the account could show as it was before.
      const { is_set_up } = await callFunction('patternly-connect-onboard', {
        workspace_id: workspaceId ?? '',
      })
      // Null as long as the workspace has no account.
      const account = dataOf(
        await supabase
          .from('patternly_payment_accounts')
          .select(accountColumns)
          .eq('workspace_id', workspaceId ?? '')
          .maybeSingle(),
      )
      return { isSetUp: is_set_up, account }
    },
  })

export const connectPayouts = (workspaceId: string) =>
  write({
    // Calls the same function as connectAccount, but with a window to lead back to, and uses the
    // address in the answer.
    run: async () => {
      const { url } = await callFunction('patternly-connect-onboard', {
        workspace_id: workspaceId,
        window: ownWindow(),
      })
      // A tab opens only when an address came back.
      if (url) window.open(url, '_blank', 'noopener,noreferrer')
    },
    changes: ['patternly_payment_accounts'],
    success: 'Stripe onboarding opened in a new tab',
    failure: 'Onboarding failed',
  })

/**
 * Rests on payouts as well as earnings. requestPayout names both tables, so this summary and the
 * list of payouts are both told of a new payout.
 */
export const earnings = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['patternly-workspace-earnings', workspaceId ?? null],
    tables: ['patternly_earnings', 'patternly_payouts'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('patternly_earnings_summary', { p_workspace_id: workspaceId ?? '' }),
  })

export const payouts = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['patternly-workspace-payouts', workspaceId ?? null],
    tables: ['patternly_payouts'],
    enabled: Boolean(workspaceId),
    // The latest 100, with the id settling the order of payouts made at the same moment.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_payouts')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(100),
      ) ?? [],
  })

/**
 * No amount is passed in, only the workspace and the currency. The total comes back with the
 * answer.
 */
export const requestPayout = (
  workspaceId: string,
  currency: string,
  say: (minor: number) => string,
) =>
  write({
    run: () => callFunction('patternly-payout-request', { workspace_id: workspaceId, currency }),
    changes: ['patternly_payouts', 'patternly_earnings'],
    // Shows the total from the answer, in hundredths, as the caller's say puts it: 12500 goes in,
    // and say may write it as 125.00.
    success: ({ total_minor }) => `Payout of ${say(total_minor)} requested`,
    failure: 'Payout failed',
  })

const purchaseColumns =
  'id, template_id, template_title, price_minor, currency, status, paid_at, used_at, refunded_at, created_at, buyer_id'

export const purchases = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['ptn-template-purchases', workspaceId ?? null],
    tables: ['patternly_purchases'],
    enabled: Boolean(workspaceId),
    // Purchases with the status "ended" are left out. In SQL a comparison with null isn't true, so
    // a row without a status would be missing as well.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_purchases')
          .select(purchaseColumns)
          .eq('workspace_id', workspaceId ?? '')
          .neq('status', 'ended')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200),
      ) ?? [],
  })

/**
 * Drawn from what the query returns, so it follows purchaseColumns. It stands for the whole list;
 * a single row is Purchase[number].
 */
export type Purchase = Awaited<ReturnType<NonNullable<ReturnType<typeof purchases>['queryFn']>>>

/**
 * Names templates as changed along with purchases, so queries on either are told once something
 * was given back.
 */
export const giveBack = (purchase_id: string) =>
  write({
    run: () => callFunction('patternly-refund', { purchase_id }),
    changes: ['patternly_purchases', 'patternly_templates'],
    // The wording depends on the answer: is_returned tells a refund that is on its way from one
    // that is still to follow.
    success: ({ is_returned }) =>
      is_returned ? 'Given back. The money is on its way.' : 'Given back. The money follows soon.',
    failure: 'It wasn’t given back',
  })

/** Somebody has come back from the payment page: what became of it is asked now, and not only later. */
export async function followPurchase(purchaseId: string): Promise<void> {
  // Has to finish before the refresh, or the purchases would be read again in their old state. If
  // it fails, the error goes to the caller and nothing is refreshed.
  await callFunction('patternly-payment-event', { purchase_id: purchaseId })
  await refreshTables(['patternly_purchases'])
}
