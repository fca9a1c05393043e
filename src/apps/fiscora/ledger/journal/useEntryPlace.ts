import { useFrame } from '#core/frame/useFrame.ts'

const section = 'journal-entries'

/** Where an entry is shown, for every figure that is traced to it. */
export const entryAddress = (id: string): string => `/fiscora/${section}/${id}`

/** The entry that the address names: an id, or "new" for one that is being written. */
export function useEntryPlace(): [string | null, (id: string | null) => void] {
  const { detail, open } = useFrame()
  return [detail || null, (id) => open(id ? `${section}/${id}` : section)]
}
