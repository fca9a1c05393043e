import { explainDownload } from '#desktop/explainDownload.ts'

/** Where the desktop app is with its next version, in one line. */
export function updateStatusText(
  state: string,
  newVersion?: string,
  progressPercent?: number,
  errorMessage?: string,
): string {
  const version = newVersion ? ` ${newVersion}` : ''
  switch (state) {
    case 'checking':
      return 'Checking for updates...'
    case 'available':
      return `Update${version} found, preparing download...`
    case 'downloading':
      return `Downloading update${version} (${Math.round(progressPercent ?? 0)}%)`
    case 'downloaded':
      return `Update${version} ready - restart to install.`
    case 'error':
      return explainDownload(errorMessage || 'Update check failed.')
    default:
      return 'You are up to date.'
  }
}
