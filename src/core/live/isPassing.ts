import type { BackendError } from '#core/data/errors.ts'

/** Two writers that met, a server without room, or one that is being started. */
const passing = /^(40|53|55P03|57P)/

/** Whether a later try may succeed. An answer without a code isn't the database's. */
export const isPassing = ({ kind, code = '' }: BackendError, tries = 0): boolean =>
  ['network', 'server', 'throttled', 'unauthorized'].includes(kind) ||
  (kind === 'unknown' && (!code || passing.test(code))) ||
  // The server's own fault may be over soon. If it isn't, what comes after it mustn't wait for ever.
  (code.startsWith('XX') && tries < 5)

/** The server ended it, since everybody else would have waited: it is taken in smaller parts. */
export const isTooMuch = ({ code = '' }: BackendError): boolean =>
  code === '57014' || code.startsWith('54')
