import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { browserNotation } from '#core/ui/notation.ts'
import type { Notation } from '#lib/notation.ts'
import { readObject } from '#lib/read.ts'
import type { Workspace } from './workspaces.ts'

type NotationChanges = Partial<Notation> & { timezone?: string }

/** Also what a finance company says of itself, since its papers are written in the notation. */
const readers = ['workspaces', 'ledgra_companies'] as const

/** Holds in every app, for everybody. */
export const changeNotation = (workspaceId: string, changes: NotationChanges) =>
  write({
    run: () =>
      callDatabase('change_notation', { p_workspace_id: workspaceId, p_changes: changes as Json }),
    changes: readers,
    failure: 'Could not change how the workspace writes',
  })

const guessed = new Set<string>()

/** While nobody says how a new workspace writes, it is as its founder's browser does, for everybody. */
export function guessNotation(workspace: Workspace | undefined): void {
  if (workspace?.role !== 'owner' || guessed.has(workspace.id)) return
  if (readObject(workspace.notation).number_format) return
  guessed.add(workspace.id)
  void write({
    run: () =>
      callDatabase('guess_notation', {
        p_workspace_id: workspace.id,
        p_notation: browserNotation() as Json,
      }),
    changes: readers,
    failure: false,
  })
}
