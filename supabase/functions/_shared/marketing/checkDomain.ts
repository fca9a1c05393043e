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

/** How many such records stand there. A server that gave no answer has not said that there are none. */
async function countRecords(lookup: Lookup, name: string, start: RegExp) {
  try {
    return (await lookup.texts(name)).filter((parts) => start.test(parts.join(''))).length
  } catch (error) {
    return isAbsent(error) ? 0 : undefined
  }
}

/** Receivers take two records as none. */
const stateOf = (records: number | undefined): State =>
  records === undefined ? 'unknown' : records === 1 ? 'pass' : 'fail'

/** What receivers do with mail that isn't proven to be the domain's. It is said for all below the one that says it. */
async function dmarcOf(lookup: Lookup, domain: string): Promise<State> {
  const labels = domain.split('.')
  for (let above = 0; above < labels.length - 1; above += 1) {
    const name = `_dmarc.${labels.slice(above).join('.')}`
    const records = await countRecords(lookup, name, /^v=DMARC1\s*(;|$)/i)
    if (records !== 0) return stateOf(records)
  }
  return 'fail'
}

/** These lists answer with an address of this machine; some of them mean that they don't talk to whoever asks. */
const isListed = (address: string) =>
  /^127\./.test(address) && !/^127\.(255\.255\.|0\.0\.1$)/.test(address)

/** Whether a list names a domain; nothing where it gave no answer, or doesn't talk to whoever asks. */
async function isOn(lookup: Lookup, list: string, domain: string): Promise<boolean | undefined> {
  try {
    return (await lookup.addresses(`${domain}.${list}`)).some(isListed) || undefined
  } catch (error) {
    return isAbsent(error) ? false : undefined
  }
}

/** What the public records of a domain say, which lists name it, and which don't. */
export async function checkDomain(domain: string, lookup: Lookup) {
  const [spf_status, dmarc_status, ...answers] = await Promise.all([
    countRecords(lookup, domain, /^v=spf1(\s|$)/i).then(stateOf),
    dmarcOf(lookup, domain),
    ...blocklists.map((list) => isOn(lookup, list, domain)),
  ])
  const thatSay = (said: boolean) => blocklists.filter((_, place) => answers[place] === said)
  return { spf_status, dmarc_status, listed: thatSay(true), free: thatSay(false) }
}
