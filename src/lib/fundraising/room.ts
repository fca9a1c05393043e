/** How an investor gets a document: whole, with their name across it, or after asking. */
export type DocumentAccess = 'full' | 'watermarked' | 'request'

export interface RoomDocument {
  id: string
  name: string
  category: string
  size: number
  version: number
  access: DocumentAccess
  /** One on request opens once somebody said yes. */
  is_open: boolean
  is_asked: boolean
}

/** The largest file of a data room, in MB. */
export const mostFileMB = 50
/** A name is laid over a copy in the server's memory. */
export const mostMarkedMB = 30

/** Why a file can't be opened in this way, in the words of a form. */
export function fileProblem(name: string, size: number, access: DocumentAccess) {
  const isMarked = access === 'watermarked'
  if (isMarked && !/\.pdf$/i.test(name)) {
    return { access: 'Only a PDF can carry a name across its pages.' }
  }
  if (isMarked && size > mostMarkedMB * 1024 * 1024) {
    return { access: `Only a PDF of up to ${mostMarkedMB} MB can carry a name across its pages.` }
  }
  return size > mostFileMB * 1024 * 1024
    ? { file: `This file is too large: ${mostFileMB} MB at most.` }
    : undefined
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
