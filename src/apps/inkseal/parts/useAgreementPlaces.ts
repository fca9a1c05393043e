import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { showNewAgreement } from './newAgreement.ts'

/** Where work on an agreement begins. The ids stand in the address: `useFrame().detail` gives them back. */
export function useAgreementPlaces() {
  const { open } = useFrame()
  return useMemo(
    () => ({
      /** The dialog for a new one, over what is open. */
      newAgreement: () => showNewAgreement(true),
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
    [open],
  )
}
