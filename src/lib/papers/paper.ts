/**
 * A document that people print, send, sign or file. It is described once and written as PDF
 * (`writePdf`), for a word processor (`writeDocx`) or as a page to look at and print
 * (`writeHtml`), with the same result on the page and on the server. Lengths are millimetres.
 */
export interface Paper {
  title: string
  /** Who made it, for the file's properties. */
  author?: string
  /** Written twice with the same edition, its PDF is the same file: a moment, and 32 hexadecimal digits. */
  edition?: { at: string; id: string }
  /** Its language as "en" or "ar-EG". Tables and lists of Arabic or Hebrew papers begin on the right. */
  language?: string
  /** A4 unless told otherwise; width and height for any other, such as that of a file to draw over. */
  size?: PaperSize | [width: number, height: number]
  isLandscape?: boolean
  margin?: number
  /** Serif for what is read and signed, sans for figures and reports. */
  face?: 'serif' | 'sans'
  header?: PageLine
  /** "Page 1 of 3" unless told otherwise; `{}` for none. */
  footer?: PageLine
  /** Stands faintly across every page, as in "DRAFT". */
  watermark?: string
  /** Of its headings, as "#1d4ed8". */
  colour?: string
  linkColour?: string
  blocks: Block[]
}

type PaperSize = 'a4' | 'letter' | 'legal'

/** What stands at the head or foot of every page. */
export interface PageLine {
  start?: Words
  center?: Words
  end?: Words
}

export type Words = string | (string | Run | PageNumber)[]

export interface Run {
  text: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  /** An address for the web or for mail; text with any other address stays plain text. */
  link?: string
  /** In points, where it differs from the text around it. */
  size?: number
  highlight?: boolean
  /** A place to fill in that stands in the line; the text is its label. */
  field?: TextField
  /** Where it begins in the text that the paper is made of, for whoever asks on which page a passage stands. */
  at?: number
}

export interface TextField {
  id: string
  width: number
  height: number
  /** Of its frame, as "#6366f1". */
  colour?: string
}

/** Stands for the page's number or for how many there are, in headers and footers. */
export interface PageNumber {
  count: 'page' | 'pages'
}
export const pageNumber: PageNumber = { count: 'page' }
export const pageCount: PageNumber = { count: 'pages' }

export type Align = 'start' | 'center' | 'end' | 'justify'

/** How far a level of `indent` moves a block in. */
export const indentStep = 10

export type Block =
  | { kind: 'heading'; level: 1 | 2 | 3; text: Words; align?: Align; indent?: number }
  | { kind: 'paragraph'; text: Words; align?: Align; small?: boolean; indent?: number }
  | { kind: 'quote'; text: Words }
  | List
  | Table
  | Signatures
  | Picture
  | { kind: 'rule' }
  | { kind: 'pageBreak' }

export interface List {
  kind: 'list'
  /** "•", "1." or "(a)". */
  marks: 'bullets' | 'numbers' | 'letters'
  /** The first item's number, for a list that goes on where another ended. */
  start?: number
  /** For things to do, each with a box in place of its mark: whether it is done. */
  checked?: boolean[]
  items: (Words | Block[])[]
}

export interface Table {
  kind: 'table'
  columns: Column[]
  /** Rows, each with one text per column. They are never cut in two, unless longer than a page. */
  rows: Words[][]
  /** For cells that differ from their column, by row and column. */
  cells?: (CellLook | undefined)[][]
  /** Rows in bold below a line. */
  totals?: Words[][]
}

export interface CellLook {
  /** Over how many columns it reaches; the texts of the others stay empty. */
  span?: number
  /** Over how many rows it reaches; the texts below it stay empty. */
  rows?: number
  align?: Column['align']
}

export interface Column {
  /** Stands above the column on every page; a table without any has no head. */
  title?: Words
  /** Over how many columns the title reaches; the others have none. */
  span?: number
  /** Figures stand at the end. */
  align?: 'start' | 'center' | 'end'
  /** As wide as its text needs unless told otherwise. */
  width?: number
}

/** Places to sign, two side by side. They stay whole. */
export interface Signatures {
  kind: 'signatures'
  parties: Party[]
  /** "Name:" and "Date:" unless told otherwise. */
  labels?: { name?: string; date?: string }
}

export interface Party {
  /** "For Halden Robotics, Inc." */
  heading?: Words
  /** Left blank to be written by hand when it isn't known. */
  name?: string
  /** "Chief Executive Officer" */
  title?: string
}

/** A logo or chart, as wide as given and never larger than the page. */
export interface Picture {
  kind: 'picture'
  /** PNG or JPEG, as bytes or as a data address such as a canvas gives. */
  source: Uint8Array | string
  /** What it shows, for people who can't see it. */
  description: string
  width?: number
  align?: 'start' | 'center' | 'end'
}

/** Where someone signs, dates or writes their name, in points from the page's top left corner. */
export interface SigningPlace {
  /** The party's place among all parties of the paper, counted from 0. */
  party: number
  field: 'signature' | 'name' | 'date'
  page: number
  x: number
  y: number
  width: number
  height: number
}

/** Where a field of the text lies, in points from the page's top left corner. */
export interface FieldPlace {
  id: string
  page: number
  x: number
  y: number
  width: number
  height: number
}

export const defaultLinkColour = '#1d4ed8'

const paperSizes: Record<PaperSize, [width: number, height: number]> = {
  a4: [210, 297],
  letter: [215.9, 279.4],
  legal: [215.9, 355.6],
}

export function pageSize({ size = 'a4', isLandscape }: Pick<Paper, 'size' | 'isLandscape'>) {
  const [width, height] = typeof size === 'string' ? paperSizes[size] : size
  return isLandscape ? { width: height, height: width } : { width, height }
}

export const defaultMargin = 25

export const defaultFooter: PageLine = { end: ['Page ', pageNumber, ' of ', pageCount] }
