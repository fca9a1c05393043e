import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'

/** Debian's package of a program, where root may install it: a minute the first time, and nothing after that. */
export function installPackage(name: string, program: string): void {
  if (existsSync(program)) return
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  if (process.getuid?.() === 0) {
    spawnSync('apt-get', ['update', '-qq'], { env })
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', name], { env })
  }
  if (!existsSync(program)) {
    throw new Error(`${program} is missing. Install the package "${name}" and try again.`)
  }
}
