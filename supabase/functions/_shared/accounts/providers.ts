import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

/** A service at which people sign in with an account of their own. */
export interface AccountProvider {
  name: string
  /** Where its sign-in page stands, and where codes become tokens. */
  authorize: string
  token: string
  clientId: string
  /** None for a product that can't keep one. */
  clientSecret: string | undefined
  /** What every app needs: to be let in again later, and to know whose account it is. */
  scopes: string[]
  /** What its sign-in page is told beside the usual. */
  asks: Record<string, string>
  /** Wants to hear who we are in a header, where others read it in the form. */
  namesUsInHeader?: true
}

/** The services that the settings name an app registration for. */
const providers: Record<string, (host: FunctionHost) => AccountProvider | undefined> = {
  microsoft(host) {
    const clientId = host.env('MICROSOFT_CLIENT_ID')
    if (!clientId) return undefined
    const server = host.env('MICROSOFT_LOGIN_SERVER') || 'https://login.microsoftonline.com/common'
    return {
      name: 'Microsoft',
      authorize: `${server}/oauth2/v2.0/authorize`,
      token: `${server}/oauth2/v2.0/token`,
      clientId,
      clientSecret: host.env('MICROSOFT_CLIENT_SECRET'),
      scopes: ['openid', 'email', 'profile', 'offline_access'],
      asks: { prompt: 'select_account' },
    }
  },
  google(host) {
    const clientId = host.env('GOOGLE_CLIENT_ID')
    if (!clientId) return undefined
    const server = host.env('GOOGLE_LOGIN_SERVER')
    return {
      name: 'Google',
      authorize: `${server || 'https://accounts.google.com'}/o/oauth2/v2/auth`,
      token: `${server || 'https://oauth2.googleapis.com'}/token`,
      clientId,
      clientSecret: host.env('GOOGLE_CLIENT_SECRET'),
      scopes: ['openid', 'email', 'profile'],
      // Only whoever is asked for consent gives a key that lasts.
      asks: { prompt: 'select_account consent', access_type: 'offline' },
    }
  },
  zoom(host) {
    const clientId = host.env('ZOOM_CLIENT_ID')
    if (!clientId) return undefined
    const server = host.env('ZOOM_LOGIN_SERVER') || 'https://zoom.us'
    return {
      name: 'Zoom',
      authorize: `${server}/oauth/authorize`,
      token: `${server}/oauth/token`,
      clientId,
      clientSecret: host.env('ZOOM_CLIENT_SECRET'),
      scopes: [],
      asks: {},
      namesUsInHeader: true,
    }
  },
}

export const hasProvider = (host: FunctionHost, id: string): boolean =>
  providers[id]?.(host) !== undefined

export function providerOf(host: FunctionHost, id: string): AccountProvider {
  const provider = providers[id]?.(host)
  if (provider) return provider
  throw new Refusal(
    422,
    'provider_disabled',
    'Signing in there isn’t set up. Whoever runs this backend can name an app registration in its settings.',
  )
}
