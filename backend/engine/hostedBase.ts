import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** What a hosted project has before its first migration, as one script for an empty database. */
export async function hostedBase(): Promise<string> {
  const parts = [
    'hostedBase.sql',
    '../rest/schema.sql',
    '../storage/schema.sql',
    '../realtime/schema.sql',
  ]
  const texts = await Promise.all(
    parts.map((part) => readFile(join(import.meta.dirname, part), 'utf8')),
  )
  return texts.join('\n')
}
