import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'

const isLocal = (name: string) => /^(localhost|127\.|\[?::1\]?$)/.test(name)

/** Refuses to mail links that would lead the signers to their own computer. */
export function requireReachableLinks(host: FunctionHost): void {
  const server = host.env('SMTP_HOST')
  const page = new URL(requiredEnv(host, 'PAGE_URL')).hostname
  if (!server || isLocal(server) || !isLocal(page)) return
  throw new Refusal(
    422,
    'local_links',
    'Nothing was sent: the links would work on this computer only. Whoever runs the backend has to set PAGE_URL to the address under which signers reach it.',
  )
}
