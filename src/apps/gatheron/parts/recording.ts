import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'

interface Beginning {
  record: () => void
  upload: () => void
  /** Says once more what recordings do. */
  showTour: () => void
}

export const GatheronContext = createContext<Beginning | undefined>(undefined)

/** The ways in which recordings and people begin here. */
export const useBeginning = () => useRequired(GatheronContext, 'This screen belongs to Gatheron.')
