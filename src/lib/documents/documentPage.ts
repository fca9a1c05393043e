import { type Paper, pageCount, pageNumber } from '#lib/papers/paper.ts'

interface PageChoice {
  page_size: string
  margin_size: string
  watermark: string | null
}

interface PageLooks {
  primary_color?: string
  accent_color?: string
  font_family: string
  company_name: string
  footer_text: string | null
  hide_powered_by: boolean
}

/** The room around a document's text on paper, in millimetres. */
const margins: Record<string, number> = { normal: 25.4, narrow: 12.7, wide: 38.1 }

/** How a document's pages are set, and what stands around the text on each. */
export const documentPage = (document: PageChoice, looks: PageLooks) =>
  ({
    size: document.page_size as 'a4',
    margin: margins[document.margin_size] ?? 25.4,
    face: looks.font_family === 'serif' ? 'serif' : 'sans',
    colour: looks.primary_color,
    linkColour: looks.accent_color,
    watermark: document.watermark ?? undefined,
    header: looks.company_name ? { end: looks.company_name } : undefined,
    footer: {
      start: looks.footer_text || undefined,
      center: looks.hide_powered_by ? undefined : 'Made with Scrivana',
      end: ['Page ', pageNumber, ' of ', pageCount],
    },
  }) satisfies Partial<Paper>
