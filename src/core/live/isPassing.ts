import type { BackendError } from '#core/data/errors.ts'

/** Two writers that met, a server without room, or one that is being started. */
const passing = /^(40|53|55P03|57P)/

/** Whether a later try may succeed. An answer without a code isn't the database's. */
export const isPassing = ({ kind, code }: BackendError): boolean =>
  ['network', 'server', 'throttled', 'unauthorized'].includes(kind) ||
  (kind === 'unknown' && (!code || passing.test(code)))
