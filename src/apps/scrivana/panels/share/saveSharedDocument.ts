import { saveFile } from '#core/files/saveFile.ts'
import type { SharedDocument } from '#lib/documents/sharedDocument.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { fileNamePart } from '#lib/text.ts'
import { defaultBranding } from '../../records/branding.ts'
import { documentPaper } from '../../text/documentPaper.ts'

/** The same PDF that its writer would save. */
export async function saveSharedDocument(shared: SharedDocument): Promise<void> {
  const { content, branding, title } = shared
  const paper = await documentPaper({
    document: shared,
    content,
    variables: {},
    branding: {
      logo_url: branding?.logo_url ?? null,
      primary_color: branding?.primary_color ?? defaultBranding.primary_color,
      accent_color: branding?.accent_color ?? defaultBranding.accent_color,
      font_family: branding?.document_font ?? defaultBranding.font_family,
      company_name: branding?.document_company_name ?? '',
      footer_text: branding?.footer_text ?? null,
      hide_powered_by: branding?.hide_powered_by ?? false,
    },
  })
  const { bytes } = await writePdf(paper)
  const file = new Blob([bytes as BlobPart], { type: 'application/pdf' })
  saveFile(`${fileNamePart(title ?? '') || 'document'}.pdf`, file)
}
