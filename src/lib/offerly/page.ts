import type { RichDocument } from '#lib/richText/document.ts'

/** What whoever has a link gets of a sales page. */
export interface OfferlyPage {
  title: string
  company: string
  /** The colour of headings and links, as "#0e7490". */
  accent: string | null
  footer: string | null
  /** The visit, to tell of what is read; without one it isn't counted. */
  view: string | null
  sections: { id: string; title: string; body: RichDocument | null }[]
}
