import { homedir } from 'node:os'
import { join } from 'node:path'

/** The system's per-user folder for application data. */
export function appDataFolder(env: Record<string, string | undefined> = process.env): string {
  switch (process.platform) {
    case 'win32':
      return env.APPDATA || join(homedir(), 'AppData', 'Roaming')
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support')
    default:
      return env.XDG_CONFIG_HOME || join(homedir(), '.config')
  }
}
