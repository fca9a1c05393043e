import { FilePlus2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { showNewAgreement } from './newAgreement.ts'

/** Where work on an agreement begins. The ids stand in the address: `useFrame().detail` gives them back. */
export function useAgreementPlaces() {
  const { open } = useFrame()
  const maySend = reaches(useWorkspace().currentWorkspace?.role, 'editor')
  return useMemo(
    () => ({
      /** The dialog for a new one, over what is open. Others sign what is sent to them. */
      newAgreement: {
        id: 'agreement.new',
        label: 'New agreement',
        icon: FilePlus2,
        available: maySend,
        run: () => showNewAgreement(true),
      } satisfies Command,
      showAgreement: (id: string) => open(`documents/${id}`),
      editFields: (id: string) => open(`editor/${id}`),
      /** Several agreements at once; nothing without any. */
      editFieldsInBatch: (ids: readonly string[]) => {
        if (ids.length > 0) open(`editor/${ids.join(',')}`)
      },
      /** A template's own fields, for its roles. */
      editTemplate: (id: string) => open(`editor/template-${id}`),
      sign: (id: string) => open(`signing/${id}`),
    }),
    [open, maySend],
  )
}
