import { pageSettings } from '#core/data/pageSettings.ts'

/**
 * Files that anyone may see are stored under their whole address. That of a backend on this machine can have another
 * port at each start, and people elsewhere in the house reach it by another name.
 */
export const publicFileAddress = (stored: string): string =>
  stored.replace(
    /^https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?(?=\/storage\/v1\/object\/public\/)/,
    () => pageSettings().url,
  )
