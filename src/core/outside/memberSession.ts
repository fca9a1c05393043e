import { readFilled, readObject } from '#lib/read.ts'

/**
 * The session of somebody who works here in the same browser, so that their look at what they sent isn't taken for a
 * customer's. Pages by link load no client library that would know of it.
 */
export function memberSession(): string | undefined {
  try {
    const key = Object.keys(localStorage).find((name) => /^sb-.+-auth-token$/.test(name))
    const stored: unknown = JSON.parse((key && localStorage.getItem(key)) || 'null')
    return readFilled(readObject(stored).access_token)
  } catch {
    // Browsers can be told to keep nothing.
    return undefined
  }
}
