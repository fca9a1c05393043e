import { readObject } from '#lib/read.ts'

/** What the database and the network say, in the user's words. The first that matches counts. */
const sentences: readonly [RegExp, string][] = [
  [
    /period_locked/i,
    'This date lies in a closed period. Choose a later date or reopen the period.',
  ],
  [/duplicate key|unique constraint/i, 'A record with these details already exists.'],
  [/still referenced|foreign key constraint/i, 'Other records still use this one.'],
  [/row-level security|permission denied/i, "Your role doesn't allow this."],
  [/not-null constraint/i, 'A required value is missing.'],
  [/check constraint/i, "One of the values can't be accepted."],
  [/jwt expired|invalid jwt/i, 'Your session has ended. Sign in again.'],
  [/statement timeout|timed out/i, 'That took too long. Try again.'],
  [
    /failed to fetch|networkerror|load failed|econnrefused/i,
    "Can't reach the backend. Check the connection and try again.",
  ],
]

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
  const known = sentences.find(([pattern]) => pattern.test(message))
  return known?.[1] ?? (message.replace(/^[A-Za-z]*Error:\s*/, '').slice(0, 240) || fallback)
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
