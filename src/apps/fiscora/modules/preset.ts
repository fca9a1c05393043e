import { readObject } from '#lib/read.ts'

/** The switches in a saved preset, of the modules that there are; nothing when it holds none. */
export function readPreset(
  text: string,
  known: readonly string[],
): Record<string, boolean> | undefined {
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch {
    return undefined
  }
  const switches = Object.entries(readObject(readObject(stored).modules)).filter(
    (entry): entry is [string, boolean] =>
      known.includes(entry[0]) && typeof entry[1] === 'boolean',
  )
  return switches.length > 0 ? Object.fromEntries(switches) : undefined
}
