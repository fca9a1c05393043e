import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'

interface Beginning {
  record: () => void
  upload: () => void
}

export const GatheronContext = createContext<Beginning | undefined>(undefined)

/** The two ways in which recordings come here. */
export const useBeginning = () => useRequired(GatheronContext, 'This screen belongs to Gatheron.')
