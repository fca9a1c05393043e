import { createHash } from 'node:crypto'
import type { FunctionHost } from '../host.ts'
import { countTry } from '../outside/links.ts'

/**
 * Counts a try at mailboxes elsewhere, and refuses one too many: or somebody could guess their passwords through this
 * server, with many accounts too.
 */
export async function countGuess(host: FunctionHost, userId: string, ...names: readonly string[]) {
  await countTry(host, { id: userId }, 'mailboxes', 20)
  for (const name of new Set(names.map((each) => each.toLowerCase()))) {
    const id = createHash('sha256').update(name).digest('hex').slice(0, 32)
    await countTry(host, { id }, 'mailbox', 10)
  }
}
