import { mayOverrideLock } from '../periods/periodLocks.ts'

type Ask = (question: {
  title: string
  description: string
  confirmLabel: string
}) => Promise<boolean>

/**
 * Posts, and where the period is closed asks whoever may post into it all the same. Nothing when they
 * would rather not.
 */
export async function postAsking<T>(
  companyId: string,
  confirm: Ask,
  post: (overridesLock: boolean) => Promise<T>,
): Promise<T | undefined> {
  try {
    return await post(false)
  } catch (error) {
    const isClosed = error instanceof Error && error.message.includes('period_locked')
    if (!isClosed || !(await mayOverrideLock(companyId))) throw error
    const agreed = await confirm({
      title: 'Post into a closed period?',
      description:
        'This date is closed. Your role may post there all the same, and the audit trail will say so.',
      confirmLabel: 'Post anyway',
    })
    return agreed ? post(true) : undefined
  }
}
