import { readNumber, readObject, readText } from '#lib/read.ts'

/** Nothing of the letter has left yet when one of these happens. */
const beforeSending = new Set([
  'EAUTH',
  'EDNS',
  'ETLS',
  'ECONNREFUSED',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'ENOTFOUND',
  'EAI_AGAIN',
  'CONNECTION_TIMEOUT',
  'GREETING_TIMEOUT',
])

/**
 * What an error of the mail server means for the letter. Where it doesn't say whether it took it, the letter
 * is "uncertain", and only a person can have it sent again.
 */
export function whatBecame(reason: unknown): {
  event: string
  error: string
  bounce?: 'hard' | 'soft'
} {
  const { message, code, originalCode, responseCode, response } = readObject(
    reason instanceof Error ? { ...reason, message: reason.message } : reason,
  )
  // What the server itself said tells people more than how we came to hear of it.
  const error = readText(response, '') || readText(message, String(reason))
  const reply = readNumber(responseCode, 0)
  if (beforeSending.has(String(code)) || beforeSending.has(String(originalCode))) {
    return { event: 'held', error }
  }
  // 503 speaks of the connection, not of the letter.
  if ((reply >= 400 && reply < 500) || reply === 503) return { event: 'later', error }
  if (reply >= 500) return { event: 'failed', error, bounce: bounceOf(readText(response, error)) }
  // An address or a header that can't be written never got there.
  if (code === 'EENVELOPE' || code === 'EMESSAGE') return { event: 'failed', error }
  return { event: 'uncertain', error }
}

/**
 * Whether a refusal says that the address doesn't exist. A full mailbox, a broken server and what is held
 * against the sender can pass.
 */
export const bounceOf = (reply: string): 'hard' | 'soft' => {
  const status = /\b5\.(\d{1,3})\.\d{1,3}\b/.exec(reply)?.[1]
  if (status) return ['1', '4', '5'].includes(status) ? 'hard' : 'soft'
  return /\b55[013]\b/.test(reply) ? 'hard' : 'soft'
}
