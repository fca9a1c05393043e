import { readFilled, readNumber, readObject } from '#lib/read.ts'

/**
 * The session of somebody who works here in the same browser, so that their look at what they sent isn't taken for a
 * customer's. Pages by link load no client library that would know of it, unless theirs has run out and has to be renewed.
 */
export async function memberSession(): Promise<string | undefined> {
  try {
    const key = Object.keys(localStorage).find((name) => /^sb-.+-auth-token$/.test(name))
    const stored = readObject(JSON.parse((key && localStorage.getItem(key)) || 'null'))
    const token = readFilled(stored.access_token)
    if (!token || readNumber(stored.expires_at, 0) * 1000 > Date.now() + 10_000) return token
    const client = await import('#core/data/client.ts')
    client.connect()
    const { data } = await client.supabase.auth.getSession()
    return data.session?.access_token
  } catch {
    // Browsers can be told to keep nothing.
    return undefined
  }
}
