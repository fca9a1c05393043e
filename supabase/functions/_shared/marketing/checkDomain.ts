import { Resolver } from 'node:dns/promises'
import { readObject } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'

type State = 'pass' | 'fail' | 'unknown'

/** How names are looked up: texts, and addresses. */
export interface Lookup {
  texts: (name: string) => Promise<string[][]>
  addresses: (name: string) => Promise<string[]>
}

/** The machine's own name server, or the one that the setting DNS_SERVER names. */
export function openResolver({ env }: Pick<FunctionHost, 'env'>): Resolver {
  const resolver = new Resolver({ timeout: 3000, tries: 2 })
  const server = env('DNS_SERVER')
  if (server) resolver.setServers([server])
  return resolver
}

export function openLookup(host: Pick<FunctionHost, 'env'>): Lookup {
  const resolver = openResolver(host)
  return {
    texts: (name) => resolver.resolveTxt(name),
    addresses: (name) => resolver.resolve4(name),
  }
}

/** Lists of domains that spam came from. */
const blocklists = ['dbl.spamhaus.org', 'multi.surbl.org', 'multi.uribl.com']

const isAbsent = (error: unknown) =>
  ['ENOTFOUND', 'ENODATA'].includes(
    String(readObject(error instanceof Error ? { ...error } : {}).code),
  )

/** Whether a record stands there. A server that gave no answer has not said no. */
const hasRecord = async (lookup: Lookup, name: string, start: RegExp): Promise<State> => {
  try {
    const found = (await lookup.texts(name)).filter((parts) => start.test(parts.join('')))
    // Receivers take two as none.
    return found.length === 1 ? 'pass' : 'fail'
  } catch (error) {
    return isAbsent(error) ? 'fail' : 'unknown'
  }
}

/** These lists answer with an address of this machine; some of them mean that they don't talk to whoever asks. */
const isListed = (address: string) =>
  /^127\./.test(address) && !/^127\.(255\.255\.|0\.0\.1$)/.test(address)

/** What the public records of a domain say, and which lists name it. */
export async function checkDomain(domain: string, lookup: Lookup) {
  const [spf_status, dmarc_status, ...listed] = await Promise.all([
    hasRecord(lookup, domain, /^v=spf1(\s|$)/i),
    hasRecord(lookup, `_dmarc.${domain}`, /^v=DMARC1\s*(;|$)/i),
    ...blocklists.map((list) =>
      lookup.addresses(`${domain}.${list}`).then(
        (addresses) => addresses.some(isListed) && list,
        () => false as const,
      ),
    ),
  ])
  return { spf_status, dmarc_status, blacklists: listed.filter((list) => list !== false) }
}
