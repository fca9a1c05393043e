import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

const read = (file: string) => readFile(join(import.meta.dirname, file), 'utf8')

/** What a hosted project has before its first migration, for an empty database. */
export const hostedBase = (): Promise<string> => read('hostedBase.sql')

/**
 * The tables and functions behind parts of the host. They run at every start, so that a change of
 * theirs reaches data that is there already: each statement must bear being run again.
 */
export async function hostSchema(
  parts: ('auth' | 'rest' | 'storage' | 'realtime')[] = ['auth', 'rest', 'storage', 'realtime'],
): Promise<string> {
  const scripts = await Promise.all(parts.map((part) => read(`../${part}/schema.sql`)))
  return scripts.join('\n')
}
