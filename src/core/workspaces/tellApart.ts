import { nameKey } from '#lib/text.ts'
import type { Workspace } from './workspaces.ts'

/** The name of each workspace by its id; of those that are called alike, the later ones carry a number. */
export function tellApart(workspaces: readonly Pick<Workspace, 'id' | 'name'>[]) {
  const seen = new Map<string, number>()
  return new Map(
    workspaces.map(({ id, name }) => {
      const count = (seen.get(nameKey(name)) ?? 0) + 1
      seen.set(nameKey(name), count)
      return [id, count > 1 ? `${name} (${count})` : name]
    }),
  )
}
