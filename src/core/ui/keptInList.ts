import { useEffect, useState } from 'react'

/**
 * What somebody had typed into a list and how far down they were, by its address, while they look at a
 * record that they opened from it.
 */
const kept = new Map<string, unknown>()

const addressHere = () => location.pathname + location.hash

/** Under this a part of the list in front keeps its state. */
export const nameInList = (part: string) => `${addressHere()} ${part}`

export const readKept = <Value>(name: string) => kept.get(name) as Value | undefined
export const keep = (name: string, value: unknown) => void kept.set(name, value)

/** Another list begins anew. */
export function forgetOtherLists(): void {
  const here = addressHere()
  for (const name of kept.keys()) if (!name.startsWith(`${here} `)) kept.delete(name)
}

/** State of a list that is still there when somebody comes back to it from one of its records. */
export function useListState<Value>(part: string, initial: Value) {
  const [name] = useState(() => nameInList(part))
  const [value, setValue] = useState(() => readKept<Value>(name) ?? initial)
  useEffect(() => keep(name, value), [name, value])
  return [value, setValue] as const
}
