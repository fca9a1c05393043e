import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { usePipelineInsights } from '../ai/useDealFlowAi.ts'
import type { CloseKind } from '../records/choices.ts'

/** A dialog that any view can open. Without an id it makes a new record. */
export type Asked =
  | { kind: 'deal'; stageId?: string; companyId?: string }
  | { kind: 'edit-deal'; id: string }
  | { kind: 'close'; id: string; type: CloseKind }
  | { kind: 'company'; id?: string }
  | { kind: 'person'; id?: string }
  | { kind: 'activity'; id?: string; dealId?: string; personId?: string; companyId?: string }

interface Desk {
  ask: (asked: Asked) => void
  /** The AI's insights lie over the board. */
  hasInsights: boolean
  toggleInsights: () => void
  /** Kept while the panel is closed, or another view is in front. */
  insights: ReturnType<typeof usePipelineInsights>
}

export const DeskContext = createContext<Desk | undefined>(undefined)

export const useDesk = (): Desk => useRequired(DeskContext, 'useDesk must be used within Purselo')
