import { messageOf } from '#core/data/errors.ts'
import { financeToast } from '../kit/financeToast.ts'

export interface Saving<Values> {
  /** "Tax settings saved" */
  success: string
  /** The first thing that is wrong with the values, in the user's words. */
  check?: (values: Values) => string | undefined
}

/** Writes a panel's values once they are sound, and says how it went; false when they weren't written. */
export async function saveChecked<Values>(
  values: Values,
  { success, check }: Saving<Values>,
  run: () => Promise<unknown>,
): Promise<boolean> {
  const mistake = check?.(values)
  if (mistake) {
    financeToast.error(mistake)
    return false
  }
  try {
    await run()
  } catch (cause) {
    financeToast.error('Could not save', { description: messageOf(cause) })
    return false
  }
  financeToast.success(success)
  return true
}
