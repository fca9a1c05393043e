/** One line that says what to do, for failures that the user can mend. */
export function explainFailure(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const { code, path = 'The data folder', message } = error as NodeJS.ErrnoException
  if (['EACCES', 'EPERM', 'EROFS', 'ENOTDIR'].includes(code ?? '')) {
    return `${path} can't be written. Give your user the right to write there, and start again.`
  }
  if (code === 'ENOSPC') return 'The disk is full. Make room, and start again.'
  return message
}
