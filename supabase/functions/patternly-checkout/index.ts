/*
 * Starts the sale of a template to a workspace and answers with the address to pay at. The
 * database begins the purchase first and says its price; the payment page is then opened with that
 * purchase's id, and the id of the session is written back to the row. Last, a check is set for a
 * minute later, so that a sale doesn't hang on a message alone.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { allowed, wayBack } from '../_shared/payments/sales.ts'
import { openCheckout } from '../_shared/payments/stripe.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  template_id: z.uuid(),
  license_type: z.literal('single_user').default('single_user'),
  buyer_workspace_id: z.uuid().nullable(),
  success_path: z.literal('/juriva?checkout=success').default('/juriva?checkout=success'),
  cancel_path: z.literal('/juriva?checkout=cancel').default('/juriva?checkout=cancel'),
  /** The address of the window that buys. */
  window: z.string().max(2000),
})

/** Opens the page on which a template is paid. The price is the one that its seller has set. */
export default async function checkout(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const asked = await readBody(request, body)
  const workspaceId = asked.buyer_workspace_id
  // The schema lets null through, so a missing choice is answered here in words.
  if (!workspaceId) throw new Refusal(400, 'workspace', 'Choose the workspace that buys it.')
  await requireWorkspaceRole(person, workspaceId, 'editor')
  // From here on the buyer is only a parameter, `p_buyer_id`, so the caller and the role have to
  // be settled before.
  const db = asService(host)
  const cancel = wayBack(host, asked.window, asked.cancel_path)
  const sale = allowed(
    await db.rpc('begin_patternly_purchase', {
      p_template_id: asked.template_id,
      p_workspace_id: workspaceId,
      p_buyer_id: person.user.id,
      p_way_back: cancel,
    }),
  )
  const { id, template_title, price_minor, currency } = sale
  // `success_path` already has its question mark, which is why the purchase is joined to it with
  // “&”.
  const { sessionId, url } = await openCheckout(
    host,
    { id, title: template_title, amount: price_minor, currency },
    {
      success: wayBack(host, asked.window, `${asked.success_path}&purchase=${id}`),
      cancel,
      email: person.user.email,
    },
  )
  dataOf(await db.from('patternly_purchases').update({ session_id: sessionId }).eq('id', id))
  // Should no message come, the payment is asked after.
  const p_at = new Date(Date.now() + 60_000).toISOString()
  dataOf(await db.rpc('wake_patternly_sale', { p_id: id, p_at }))
  return reply({ url, purchase_id: id })
}
