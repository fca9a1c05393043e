import { readFile } from 'node:fs/promises'

/** What a hosted project has before its first migration, as one script for an empty database. */
export async function hostedBase(): Promise<string> {
  const parts = ['./hostedBase.sql', '../storage/schema.sql', '../realtime/schema.sql']
  const texts = await Promise.all(
    parts.map((part) => readFile(new URL(part, import.meta.url), 'utf8')),
  )
  return texts.join('\n')
}
