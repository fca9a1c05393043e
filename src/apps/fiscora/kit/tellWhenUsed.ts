import { BackendError } from '#core/data/errors.ts'
import { financeToast } from './financeToast.ts'

/** Deletes a record, or says in plain words that others still need it. */
export const tellWhenUsed =
  (remove: (id: string) => Promise<unknown>) =>
  async (id: string): Promise<void> => {
    try {
      await remove(id)
    } catch (error) {
      if (error instanceof BackendError && error.code === '23503') {
        error.isShown = true
        financeToast.error(error)
      }
      throw error
    }
  }
