import { lookup } from 'node:dns/promises'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { isPublicAddress } from './publicAddress.ts'

/**
 * Where a server that someone named is found, for connections other than those of `outgoingFetch`, under the same
 * rule: only public addresses. Connect to what this gives, since the name may lead elsewhere a moment later.
 */
export async function publicHost(host: FunctionHost, name: string): Promise<string> {
  if (host.env('ALLOW_LOCAL_CALLS') === 'true') return name
  const found = await lookup(name, { all: true }).catch(() => [])
  const [first] = found
  if (first && found.every(({ address }) => isPublicAddress(address))) return first.address
  const reason = first ? 'It is not public.' : 'There is no server of this name.'
  throw new Refusal(400, 'address_unreachable', `This server can’t be reached. ${reason}`)
}
