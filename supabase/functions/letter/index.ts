import { readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { countryOf } from '../_shared/mail/countryOf.ts'
import { isProof, type LinkPurpose, readLinkKey } from '../_shared/mail/letterLinks.ts'
import { noteVisit } from '../_shared/mail/noteVisit.ts'
import { readDevice } from '../_shared/mail/readDevice.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { Refusal, reply } from '../_shared/reply.ts'

const dot = Uint8Array.from(
  atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'),
  (character) => character.charCodeAt(0),
)

/**
 * Where the links in letters lead. Opening one is counted; leaving takes a press, here or in the mail program, since
 * mail scanners open every link.
 */
export default openToOutsiders(async (request, host) => {
  const query = new URL(request.url).searchParams
  const click = query.get('click')
  if (click) {
    const target = query.get('to') ?? ''
    const id = await prove(host, click, 'click', target)
    await noteVisit(request, host, { id, url: target, ...(await readReader(request)) })
    // A header holds no letters but the Latin ones, and an address can be written in any.
    return new Response(null, {
      status: 302,
      headers: { location: new URL(target).href, 'referrer-policy': 'no-referrer' },
    })
  }
  const open = query.get('open')
  if (open) {
    const id = await prove(host, open, 'open')
    if (request.method !== 'HEAD')
      await note(host, { id, event: 'opened', ...(await readReader(request)) })
    return new Response(dot, { headers: { 'content-type': 'image/gif' } })
  }
  const leave = query.get('leave') ?? ''
  if (request.method === 'POST' || !leave) {
    const id = await prove(host, leave, 'leave')
    await note(host, { id, event: 'left', by: 'one_click' })
    return reply({ left: true })
  }
  // It proves the link itself, and tells people in words of one that was cut off.
  const page = `${requiredEnv(host, 'PAGE_URL')}/mail/${encodeURIComponent(leave)}`
  return new Response(null, { status: 302, headers: { location: page } })
})

/** What someone reads with, and where: nothing of it where a mail service stands between. */
async function readReader(request: Request) {
  const seen = readDevice(request)
  if (seen.device !== 'Unknown') return { ...seen, country: await countryOf(request) }
  // Only this one waits with a picture until somebody opens the mail.
  return seen.browser === 'Gmail' ? seen : { ...seen, ahead: 'true' }
}

/** The letter that a link belongs to. One that was changed anywhere leads nowhere. */
async function prove(host: FunctionHost, key: string, purpose: LinkPurpose, target?: string) {
  const { id, proof } = readLinkKey(key) ?? {}
  if (id && proof) {
    const data = dataOf(await asService(host).rpc('find_letter', { p_id: id }))
    const mark = readText(readObject(data).mark, '')
    if (mark && isProof(proof, { mark }, purpose, target)) return id
  }
  throw new Refusal(404, 'not_found', 'This link doesn’t work. Please copy it whole from the mail.')
}

async function note(host: FunctionHost, event: Record<string, string>) {
  const at = new Date().toISOString()
  dataOf(await asService(host).rpc('note_letters', { p_events: [{ at, ...event }] }))
}
