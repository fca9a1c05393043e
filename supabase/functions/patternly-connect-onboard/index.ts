/*
 * Links a workspace to the account that is paid its royalties, and answers questions about that
 * link. Without a window address it only refreshes and reports the state; with one, it makes sure
 * an account row exists and returns the address of an onboarding page. The admin check comes
 * before either path, since the row is written with the service client.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { refreshSeller, wayBack } from '../_shared/payments/sales.ts'
import { canTakePayments, onboardingPage, openSellerAccount } from '../_shared/payments/stripe.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

/**
 * The literal is both the default and the one accepted value, so a caller may leave the path out
 * but can't name another.
 */
const back = z
  .literal('/juriva?patternly_panel=earnings')
  .default('/juriva?patternly_panel=earnings')

export const body = z.object({
  workspace_id: z.uuid(),
  return_path: back,
  refresh_path: back,
  /** The address of the window that asks. Without it, only the account's state is read. */
  window: z.string().max(2000).optional(),
})

/** Connects the account to which a workspace's royalties go. */
export default async function onboard(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, return_path, refresh_path, window } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'admin')
  if (!canTakePayments(host)) {
    // A question about the state still gets an answer where payments are off; only an attempt to
    // start onboarding is refused.
    if (!window) return reply({ ok: true, is_set_up: false })
    throw new Refusal(503, 'not_set_up', 'Payments are not set up. Templates can only be free.')
  }
  let account = await refreshSeller(host, workspace_id)
  if (!window) return reply({ ok: true, is_set_up: true })
  if (!account) {
    const account_id = await openSellerAccount(host, workspace_id)
    const row = { workspace_id, account_id, created_by: person.user.id }
    // Somebody else may have begun at the same moment, and got the same account.
    dataOf(
      await asService(host)
        .from('patternly_payment_accounts')
        .upsert(row, { onConflict: 'workspace_id', ignoreDuplicates: true }),
    )
    // The row is read again rather than taken from above: with ignoreDuplicates, a row that
    // already stood for this workspace stays unchanged, and the stored one counts.
    account = await refreshSeller(host, workspace_id)
  }
  const url = await onboardingPage(host, account?.account_id ?? '', {
    back: wayBack(host, window, return_path),
    again: wayBack(host, window, refresh_path),
  })
  return reply({ ok: true, is_set_up: true, url })
}
