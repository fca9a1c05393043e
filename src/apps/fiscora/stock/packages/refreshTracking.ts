import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'

/** Asks the carrier where a shipment is, and says what came of it. */
export async function refreshTracking(shipmentId: string): Promise<void> {
  try {
    const answer = await callFunction('ledgra-carrier-tracking', {
      action: 'refresh_tracking',
      shipment_id: shipmentId,
    })
    await refreshTables(['ledgra_shipments', 'ledgra_shipment_events'])
    const { ok, events_added: added = 0, reason, secret, carrier, error } = answer
    if (ok) {
      if (added > 0) financeToast.success(plural(added, 'new tracking event'))
      else financeToast.success('Tracking is already up to date')
    } else if (reason === 'missing_secret') {
      financeToast.warn(`Add ${secret} in project secrets to sync ${carrier} tracking.`)
    } else {
      financeToast.error(error ?? 'Tracking refresh failed')
    }
  } catch (cause) {
    financeToast.error(`Refresh failed: ${(cause as Error).message}`)
  }
}
