import type { QueryState } from '#core/ui/QueryView.tsx'
import type { Capital } from '../parts/useCapTable.ts'

/** What is counted: issued shares, every right to shares as well, or SAFEs and notes on top. */
export type Basis = 'issued' | 'diluted' | 'converted'

/** What the views of the cap table share. */
export interface CapTableViewProps {
  capital: QueryState<Capital>
  basis: Basis
  onBasisChange: (basis: Basis) => void
  /** Opens a row of the table, by its id. */
  onOpen: (rowId: string) => void
}
