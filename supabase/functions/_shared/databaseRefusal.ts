import { Refusal } from './reply.ts'

interface DatabaseError {
  code?: string
  message?: string
  details?: string | null
}

/** Refusals that the database knows by codes of its own, with a message that was written for people. */
const known: Record<string, [status: number, code: string]> = {
  '42501': [403, 'forbidden'],
  '23514': [422, 'invalid'],
}

/**
 * What to throw for a failed call of a database function. One that refuses on purpose names its status in
 * the error's code, as in "PT409", and a word for the page in its detail.
 */
export function databaseRefusal(error: DatabaseError): unknown {
  const status = /^PT([45]\d\d)$/.exec(error.code ?? '')?.[1]
  if (status) return new Refusal(Number(status), error.details || 'refused', error.message ?? '')
  const refusal = known[error.code ?? '']
  // What the database says by itself names tables and constraints.
  if (!refusal || !error.message || / violates |permission denied/.test(error.message)) return error
  return new Refusal(...refusal, error.message)
}
