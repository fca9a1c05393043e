/*
 * Turns what people do to a project's sections into changes of the kept list. Additions, edits and
 * deletions all go through the change function handed in, while new positions are worked out from
 * the sections given at the call, which must be sorted by position.
 */
import type { KeptChange, KeptRow } from '#core/live/keptChange.ts'
import type { Step } from '#core/live/keptList.ts'
import type { WorkstepSection } from './useWorkstepTasks.ts'

interface Sources {
  projectId: string
  sections: readonly WorkstepSection[]
  change: (change: KeptChange<WorkstepSection & KeptRow>) => Step
}

/** A project's sections: named, ordered, and left without losing their tasks. */
export function sectionActions({ projectId, sections, change }: Sources) {
  const changeOne = (id: string, fields: Partial<WorkstepSection>) =>
    void change({ changed: new Map([[id, fields]]) })
  const addSections = (names: readonly string[]) => {
    const now = new Date().toISOString()
    // With no sections yet, -1 makes the first new one start at 0. After a last position of 4, two
    // names get 5 and 6.
    const last = sections.at(-1)?.position ?? -1
    const added = names.map((name, i) => ({
      id: crypto.randomUUID(),
      project_id: projectId,
      name,
      position: last + 1 + i,
      color: null,
      status: null,
      created_at: now,
      updated_at: now,
    }))
    // The database knows whose workspace it is.
    const { stored } = change({ added: added as unknown as WorkstepSection[] })
    return { ids: added.map(({ id }) => id), stored }
  }
  return {
    addSections,
    // The id is made here, so it is known before the section is stored.
    addSection: (name: string): string => addSections([name]).ids[0]!,
    renameSection: (id: string, name: string) => changeOne(id, { name }),
    colorSection: (id: string, color: string | null) => changeOne(id, { color }),
    /** Tasks that come there take this status from now on. */
    nameSectionStatus: (id: string, status: string | null) => changeOne(id, { status }),
    deleteSection: (id: string) => void change({ removed: [id] }),
    moveSection(id: string, index: number) {
      const others = sections.filter((each) => each.id !== id)
      // The index counts places among the other sections, without the moved one. With others at 0,
      // 1 and 2, index 1 gives 0.5, index 3 gives 3 and index 0 gives -1; a section alone gets 0.
      // Only the moved row is written.
      const [above, below] = [others[index - 1], others[index]]
      const position =
        above && below
          ? (above.position + below.position) / 2
          : above
            ? above.position + 1
            : (below?.position ?? 1) - 1
      changeOne(id, { position })
    },
  }
}
