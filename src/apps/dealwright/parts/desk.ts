import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Day } from '#lib/day.ts'
import type { Activity } from '#lib/deals/deal.ts'

/** A dialog that any view can open. */
export type Asked =
  | { kind: 'deal'; stageId?: string }
  | { kind: 'contact' }
  | { kind: 'notices' }
  | { kind: 'activity'; activity?: Activity; day?: Day; dealId?: string }
  | { kind: 'outcome'; dealId: string; outcome: 'won' | 'lost' }

interface Desk {
  /** The deal that lies open beside the view. */
  dealId: string | undefined
  openDeal: (id: string | undefined) => void
  ask: (asked: Asked) => void
}

export const DeskContext = createContext<Desk | undefined>(undefined)

export const useDesk = (): Desk =>
  useRequired(DeskContext, 'useDesk must be used within Dealwright')
