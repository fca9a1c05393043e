/*
 * Maps the kinds of due work for cap tables to their handlers. The expiry check ignores its
 * payload and leaves the whole search for valuations to one database function, called with the
 * service client.
 */
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { followEnvelopes } from '../docusign/followEnvelopes.ts'
import type { FunctionHost } from '../host.ts'
import type { DueHandlers } from './handlers.ts'
import { sendNoticeMail } from './sendNoticeMail.ts'

export const sharewickHandlers: DueHandlers = {
  'notice-mail': sendNoticeMail,
  'valuation-expiry': warnOfExpiry,
  'docusign-status': followEnvelopes,
}

async function warnOfExpiry(_: unknown, host: FunctionHost): Promise<void> {
  dataOf(await asService(host).rpc('sharewick_warn_of_expiry'))
}
