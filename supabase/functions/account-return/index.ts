import { windowOf } from '../_shared/accounts/signIn.ts'
import { requiredEnv } from '../_shared/host.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'

/**
 * Where other services send people back after they signed in there. What they bring goes on to the window that waits
 * for it, on the machine where they signed in. A page of ours says so, since hosted projects show nobody a function's.
 */
export default openToOutsiders(async (request, host) => {
  const { searchParams } = new URL(request.url)
  const state = searchParams.get('state') ?? ''
  const waiting = await windowOf(host, state)
  const page = new URL('/signed-in', requiredEnv(host, 'PAGE_URL'))
  const link = waiting ? new URL(waiting) : page
  for (const name of waiting ? ['code', 'state', 'error'] : []) {
    const value = searchParams.get(name)
    if (value) link.searchParams.set(name, value)
  }
  // A window of the desktop is opened by that page. What it is told there reaches no server.
  if (!link.protocol.startsWith('http')) page.hash = encodeURIComponent(link.href)
  return new Response(null, {
    status: 302,
    headers: {
      location: link.protocol.startsWith('http') ? link.href : page.href,
      'referrer-policy': 'no-referrer',
    },
  })
})
