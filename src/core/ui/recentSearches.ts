import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { readList } from '#lib/read.ts'

/** Others at this device have their own. */
const key = () => `recent-searches-${userOnDevice()?.id ?? ''}`
const most = 6

/** What somebody looked for on this device and then opened, the latest first. */
export const recentSearches = (): string[] => readList(readStored(key())).map(String)

export function keepSearch(typed: string): void {
  const words = typed.trim()
  if (words.length < 2) return
  writeStored(key(), [words, ...recentSearches().filter((each) => each !== words)].slice(0, most))
}

export function forgetSearches(): string[] {
  writeStored(key(), undefined)
  return []
}
