import { joinNotes, type Notes, separateBlocks } from './blocks.ts'
import { type GrantLedger, parseGrantLedgerBlock, writeGrantLedgerBlock } from './grantLedger.ts'
import { type GrantTermsInput, parseGrantTermsBlock, writeGrantTermsBlock } from './grantTerms.ts'

/** A grant's notes in their parts. */
export interface GrantNotes {
  /** What people wrote. */
  text: string
  terms?: GrantTermsInput | null
  ledger?: GrantLedger | null
  /** Blocks that other features keep there. */
  others?: string
}

export function readGrantNotes(notes: Notes): GrantNotes {
  const { freeNotes: withTerms, ledger } = parseGrantLedgerBlock(notes)
  const { freeNotes, terms } = parseGrantTermsBlock(withTerms)
  const { freeNotes: text, blocks: others } = separateBlocks(freeNotes)
  return { text, terms, ledger, others }
}

export function writeGrantNotes({ text, terms, ledger, others = '' }: GrantNotes): string | null {
  return writeGrantLedgerBlock(writeGrantTermsBlock(joinNotes(text, others), terms), ledger)
}
