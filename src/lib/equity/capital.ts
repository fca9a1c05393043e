import type { FullyDilutedCapTable } from './fullyDiluted.ts'
import type {
  EquityTransaction,
  OptionGrant,
  SafeInstrument,
  Shareholder,
  Warrant,
} from './records.ts'
import type { WaterfallClassRow } from './waterfall/waterfall.ts'

/** A company's capital as it stands, with the records that it was worked out from. */
export interface Capital {
  table: FullyDilutedCapTable
  shareholders: readonly Shareholder[]
  shareClasses: readonly WaterfallClassRow[]
  grants: readonly (OptionGrant & { id: string })[]
  warrants: readonly Warrant[]
  safes: readonly SafeInstrument[]
  /** What rounds issued, SAFEs and notes that became shares among it. */
  roundEntries?: readonly EquityTransaction[]
}
