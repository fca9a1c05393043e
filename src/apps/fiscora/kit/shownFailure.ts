import { BackendError } from '#core/data/errors.ts'
import { friendlyErrorMessage } from './friendlyErrorMessage.ts'

/** The sentence for a failure that is shown where it happened. No toast says it again. */
export function shownFailure(error: unknown): string {
  if (error instanceof BackendError) error.isShown = true
  return friendlyErrorMessage(error)
}
