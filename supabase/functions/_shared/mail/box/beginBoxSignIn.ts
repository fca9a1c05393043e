import { z } from 'zod'
import { hasProvider } from '../../accounts/providers.ts'
import { beginSignIn } from '../../accounts/signIn.ts'
import type { FunctionHost } from '../../host.ts'
import { readBody } from '../../readBody.ts'
import { reply } from '../../reply.ts'
import { caller } from '../../rights/caller.ts'

export const signInBody = z.object({
  origin: z.string().max(2000),
  /** The address of the window that waits. */
  return_to: z.string().max(2000),
})

const scopes = {
  google: ['https://mail.google.com/'],
  // The first one names the service for which the account's own key is.
  microsoft: [
    'https://outlook.office.com/IMAP.AccessAsUser.All',
    'https://graph.microsoft.com/Mail.Send',
  ],
}
const names = { google: 'Google', microsoft: 'Microsoft' }

/** The address of the sign-in page at which somebody opens their mailbox to us, or why there is none. */
export async function beginBoxSignIn(
  request: Request,
  host: FunctionHost,
  provider: keyof typeof scopes,
) {
  const person = await caller(request, host)
  const { return_to } = await readBody(request, signInBody)
  if (!hasProvider(host, provider)) {
    const name = names[provider]
    return reply({
      error: `${provider}_not_configured`,
      message: `${name} sign-in isn’t set up here yet. Whoever runs this backend can name an app registration in its settings. Until then, ${name} mailboxes connect by IMAP with an app password.`,
    })
  }
  const url = await beginSignIn(person, host, {
    provider,
    app: 'postara',
    scopes: scopes[provider],
    returnTo: return_to,
  })
  return reply({ url, state: new URL(url).searchParams.get('state') })
}

/** Whether somebody has let us do what a mailbox needs. */
export const opensMail = (provider: string, granted: readonly string[] | undefined): boolean =>
  !granted || provider !== 'google' || granted.includes(scopes.google[0]!)
