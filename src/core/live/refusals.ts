import { BackendError } from '#core/data/errors.ts'

/** Whether a later try may succeed. An answer without a code isn't the database's. */
export const isPassing = ({ kind, code }: BackendError): boolean =>
  ['network', 'server', 'throttled', 'unauthorized'].includes(kind) || (kind === 'unknown' && !code)

/** Reasons that were written for people stay; what the database says by itself names tables and constraints. */
export function asRefusal(error: BackendError): BackendError {
  const { kind, code, message } = error
  if (/^\p{Lu}/u.test(message)) return error
  const reason =
    code === '57014'
      ? 'It takes longer than the backend allows. Try it in smaller parts.'
      : kind === 'invalid' || kind === 'conflict'
        ? "The table can't hold one of these values."
        : 'The backend could not store it. Try again in a moment.'
  return new BackendError(kind, reason, { code, cause: error })
}
