import { Buffer } from 'node:buffer'
import { z } from 'zod'
import { countPaidCall } from '../_shared/brands/countPaidCall.ts'
import { publicDomain } from '../_shared/brands/publicDomain.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ domain: publicDomain })

/** A company's logo from the logo service, as an address that holds the picture: the service's own has the key. */
export default async function fetchServiceLogo(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { domain } = await readBody(request, body)
  const key = host.env('LOGO_DEV_KEY')
  if (!key) throw new Refusal(503, 'not_set_up', 'The logo service isn’t set up.')
  await countPaidCall(host, person, 'logos')
  const server = host.env('LOGO_DEV_SERVER') || 'https://img.logo.dev'
  const query = new URLSearchParams({ token: key, size: '256', format: 'png', fallback: '404' })
  const response = await host
    .fetch(`${server}/${domain}?${query}`, { signal: AbortSignal.timeout(10_000) })
    .catch(() => undefined)
  const type = response?.headers.get('content-type') ?? ''
  if (!response?.ok || !/^image\/(png|jpeg|webp)\b/.test(type)) {
    throw new Refusal(404, 'not_found', `The logo service has no logo for ${domain}.`)
  }
  const picture = Buffer.from(await response.arrayBuffer())
  return reply({ url: `data:${type.split(';')[0]};base64,${picture.toString('base64')}` })
}
