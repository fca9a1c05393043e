import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** Opens an address or a file with the program that the system has for it. */
export async function openOnSystem(what: string): Promise<void> {
  const [command, ...args] = openers[process.platform] ?? ['xdg-open']
  const child = spawn(command, [...args, what], { detached: true, stdio: 'ignore' })
  await once(child, 'spawn')
  child.unref()
}

const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['explorer.exe'],
}
