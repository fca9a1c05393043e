/**
 * Files that anyone may see are stored under their whole address. That of a backend on this machine can have another
 * port at each start: in a text that was stored then, they get the address that the backend has now.
 */
export const publicFilesAt = (backend: string, stored: string): string =>
  stored.replace(
    /https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?(?=\/storage\/v1\/object\/public\/)/g,
    () => backend,
  )
