import { messageOf } from '#core/data/errors.ts'
import { readObject } from '#lib/read.ts'

function messageIn(error: unknown): string {
  if (typeof error === 'string') return error
  if (typeof error !== 'object' || error === null) return ''
  const { message, error_description, hint } = error as Record<string, unknown>
  const said = error instanceof Error ? message : message || error_description || hint
  return typeof said === 'string' ? said : ''
}

/** A sentence for the user about anything that was thrown. */
export function friendlyErrorMessage(error: unknown, fallback = 'Something went wrong'): string {
  const message = messageIn(error).trim()
  if (!message) return fallback
  if (message.includes('period_locked')) {
    return 'This date lies in a closed period. Choose a later date or reopen the period.'
  }
  const words = messageOf({ message }).replace(/^[A-Za-z]*Error:\s*/, '')
  return words.slice(0, 240) || fallback
}

/** For a call that posts: what the ledger says of a closed period has a code in it, which tells a user nothing. */
export function sayClosed(error: unknown): never {
  // Of which item there is too little stands beside the sentence.
  const { hint } = readObject(readObject(error).cause)
  if (typeof hint === 'string' && messageIn(error).startsWith('Insufficient stock')) {
    throw new Error(`${hint}: ${messageIn(error)}`)
  }
  if (!messageIn(error).includes('period_locked')) throw error
  throw new Error(friendlyErrorMessage(error))
}
