import type { Announcements, UniqueIdentifier } from '@dnd-kit/core'

/** What a screen reader says while somebody moves an entry of a list: its name and place, and no id. */
export function dragWords(
  ids: readonly string[],
  nameOf: (id: string) => string,
): { announcements: Announcements } {
  const name = ({ id }: { id: UniqueIdentifier }) => nameOf(String(id))
  const place = ({ id }: { id: UniqueIdentifier }) =>
    `place ${ids.indexOf(String(id)) + 1} of ${ids.length}`
  return {
    announcements: {
      onDragStart: ({ active }) => `${name(active)}, ${place(active)}, is picked up.`,
      onDragOver: ({ active, over }) =>
        over ? `${name(active)} is at ${place(over)}.` : undefined,
      onDragEnd: ({ active, over }) => `${name(active)} stays at ${place(over ?? active)}.`,
      onDragCancel: ({ active }) => `${name(active)} is back at ${place(active)}.`,
    },
  }
}
