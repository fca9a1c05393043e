import type { RichDocument } from '#lib/richText/document.ts'

/** What whoever has a document's link gets of it. */
export interface SharedDocument {
  title: string | null
  /** With its variables filled in. */
  content: RichDocument
  page_size: string
  margin_size: string
  watermark: string | null
  can_download: boolean
  /** Of whoever wrote it. */
  branding: {
    logo_url: string | null
    primary_color: string | null
    accent_color: string | null
    footer_text: string | null
    hide_powered_by: boolean
    document_font: string | null
    document_company_name: string | null
  } | null
}
