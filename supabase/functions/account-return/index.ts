import { escapeHtml } from '#lib/text.ts'
import { windowOf } from '../_shared/accounts/signIn.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'

const page = (title: string, text: string, link = '') =>
  new Response(
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title>${link && `<meta http-equiv="refresh" content="0;url=${escapeHtml(link)}">`}
<body style="font:16px/1.5 system-ui,sans-serif;max-width:28rem;margin:20vh auto;padding:0 1rem;text-align:center">
<h1 style="font-size:1.25rem">${title}</h1><p>${text}</p>${link && `<p><a href="${escapeHtml(link)}">Open the app</a></p>`}`,
    {
      headers: {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
        'referrer-policy': 'no-referrer',
      },
    },
  )

/**
 * Where other services send people back after they signed in there. What they bring goes on to the window that waits
 * for it, on the machine where they signed in.
 */
export default openToOutsiders(async (request, host) => {
  const { searchParams } = new URL(request.url)
  const state = searchParams.get('state') ?? ''
  const waiting = await windowOf(host, state)
  if (!waiting) return page('This sign-in is over', 'Go back to the app and begin again.')
  const link = new URL(waiting)
  for (const name of ['code', 'state', 'error']) {
    const value = searchParams.get(name)
    if (value) link.searchParams.set(name, value)
  }
  if (!link.protocol.startsWith('http')) {
    return page('You are signed in', 'You can close this page. The app goes on.', link.href)
  }
  return new Response(null, {
    status: 302,
    headers: { location: link.href, 'referrer-policy': 'no-referrer' },
  })
})
