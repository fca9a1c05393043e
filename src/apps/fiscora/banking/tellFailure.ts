import { BackendError } from '#core/data/errors.ts'
import { financeToast } from '../kit/financeToast.ts'

/** For a command that waits for its writes: says once what went wrong. */
export function tellFailure(error: unknown): void {
  if (error instanceof BackendError) error.isShown = true
  financeToast.error(error)
}
