import type { RichDocument } from './document.ts'

/** A table on a page, as its view shows it. */
export interface SharedTable {
  name: string
  columns: { name: string; isNumber: boolean }[]
  rows: string[][]
  /** How many the view shows in its own app. */
  rowCount: number
}

/** What people outside see of a page. */
export interface SharedPage {
  title: string
  icon: string | null
  description: string | null
  coverUrl: string | null
  document: RichDocument | null
  /** By the ids of their databases. */
  tables: Record<string, SharedTable>
  updatedAt: string
}
