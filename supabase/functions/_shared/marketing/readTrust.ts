import { Buffer } from 'node:buffer'
import { authenticate, type DNSResolver } from 'mailauth'

/** A check as the domain's row keeps it. What couldn't be looked up is no failure. */
const stateOf = (result: string | undefined) =>
  result === 'pass' ? 'pass' : !result || /error/.test(result) ? 'unknown' : 'fail'

/** Whether whoever receives a message can tell that its domain sent it: SPF, DKIM and DMARC. */
export async function readTrust(source: Uint8Array, resolver: DNSResolver) {
  const { spf, dkim, dmarc } = await authenticate(Buffer.from(source), {
    trustReceived: true,
    resolver,
    disableArc: true,
    disableBimi: true,
  })
  const signatures = dkim.results.map(({ status }) => stateOf(status.result))
  return {
    spf: stateOf(spf ? spf.status.result : undefined),
    dkim: signatures.includes('pass') ? 'pass' : (signatures[0] ?? 'fail'),
    dmarc: stateOf(dmarc ? dmarc.status.result : undefined),
  }
}
