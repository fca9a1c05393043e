/** How an investor gets a document: whole, with their name across it, or after asking. */
export type DocumentAccess = 'full' | 'watermarked' | 'request'

export interface RoomDocument {
  id: string
  name: string
  category: string
  size: number
  updated: string
  access: DocumentAccess
  /** One on request opens once somebody said yes. */
  is_open: boolean
  is_asked: boolean
}

/** The data room as one investor sees it. */
export interface RoomPage {
  company: string
  round: string
  reader: string
  documents: RoomDocument[]
}

export const documentCategories = {
  financials: 'Financials',
  legal: 'Legal',
  product: 'Product',
  team: 'Team',
  market: 'Market',
  other: 'Other',
} as const
