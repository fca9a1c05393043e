import { lazyView } from '#core/ui/lazyView.ts'
import type { RichDocument } from '#lib/richText/document.ts'

/** What other apps may ask of documents. */
export type { PageFrameProps } from './editor/DocumentEditor.tsx'
export { readTemplate, type Template as DocumentTemplate } from './panels/templates/readTemplate.ts'

/**
 * A document written inside another app's record: `<RecordText table="pactora_contracts" recordId={id} … />`. In the
 * database, `app.hold_texts` opens this for a table.
 */
export const RecordText = lazyView(() => import('./inside/RecordText.tsx'))

/** The documents that the suite brings along, as texts to begin with. */
export const loadDocumentTemplates = async () =>
  (await import('./panels/templates/templates.ts')).templates

/** A text of an app's own, written as these are. */
export const readDocumentTemplate = async (id: string, text: string) =>
  (await import('./panels/templates/readTemplate.ts')).readTemplate(id, text)

/** What can be done with the texts of records beside writing them: read, compare, copy, replace and save as files. */
export const loadRecordTexts = () => import('./inside/recordTexts.ts')

/** Writes a text of another app down as a document of its own, and gives its id. */
export const writeDocument = async (workspaceId: string, title: string, content: RichDocument) => {
  const { createDocument } = await import('./records/documents.ts')
  return (await createDocument(workspaceId, { title, content })).id
}
