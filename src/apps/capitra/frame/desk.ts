import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type {
  FundraiseActivity,
  FundraiseInvestor,
  FundraiseRound,
} from '#lib/fundraising/records.ts'

/** A dialog that any view can open. */
export type Asked =
  /** A round to change, or a new one. */
  | { kind: 'round'; round?: FundraiseRound }
  /** An investor to change, or a new one in some stage. */
  | { kind: 'investor'; investor?: FundraiseInvestor; stage?: string }
  | { kind: 'activity'; investorId?: string; activity?: FundraiseActivity; type?: string }
  | { kind: 'letter'; investorIds: readonly string[]; subject?: string; body?: string }
  /** Letters that follow each other. */
  | { kind: 'sequence'; investorIds: readonly string[] }

interface Desk {
  ask: (asked: Asked) => void
}

export const DeskContext = createContext<Desk | undefined>(undefined)

export const useDesk = (): Desk => useRequired(DeskContext, 'useDesk must be used within Capitra')
