import { fileNamePart } from '#lib/text.ts'
import type { InvoiceDesign } from '../../ledger/invoiceDesign.ts'
import type { PaperLanguage } from './paperTexts.ts'

export interface PaperParty {
  name: string
  /** Address, tax number, mail: one below the other. */
  lines: string[]
}

export interface PaperColumn {
  title: string
  /** Figures stand at the end of the line, in columns as wide as they need. */
  isFigure?: boolean
}

export interface PaperSum {
  label: string
  value: string
  /** What the reader looks for, such as the amount to pay. */
  isMain?: boolean
}

/** A paper of trade as it reads, whatever its kind: every text is written out, in its reader's language. */
export interface TradePaper {
  language: PaperLanguage
  design: InvoiceDesign
  title: string
  /** The same in a second language, where the law asks for it. */
  secondTitle?: string
  number: string
  company: PaperParty & { logo?: Uint8Array | string }
  /** Whom it is for. */
  party?: PaperParty & { label: string }
  facts: [label: string, value: string][]
  columns: PaperColumn[]
  rows: string[][]
  sums: PaperSum[]
  /** Figures side by side, such as what is owed by age. */
  strip?: { title: string; cells: [label: string, value: string][] }
  /** Below everything: notes, terms. */
  texts: { title: string; text: string }[]
  /** A code to be scanned. */
  code?: { text: string; caption: string }
  /** Lines to sign on, each with what stands below it. */
  signatures: string[]
  /** A word in a frame, as in "PAID". */
  stamp?: string
  /** A word across the page, as in "DRAFT". */
  watermark?: string
  footer: string
}

/** "invoice-inv-1001.pdf" */
export const paperFileName = ({ title, number }: TradePaper): string =>
  `${fileNamePart(`${title} ${number}`.trim()) || 'document'}.pdf`
