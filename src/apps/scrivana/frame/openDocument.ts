import type { Editor } from '@tiptap/core'
import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { Paper } from '#lib/papers/paper.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { Variables } from '#lib/richText/fillIn.ts'
import type { DocumentBranding } from '../records/branding.ts'
import type { DocumentStatus } from '../records/documentStatuses.ts'
import type { PageSetup, ScrivanaDocument } from '../records/documents.ts'

/** The document in front, for everything that stands around its page. */
export interface OpenDocument {
  document: ScrivanaDocument
  /** Undefined until the text can be written in. */
  editor: Editor | undefined
  /** Whether the reader may change documents here at all. */
  canEdit: boolean
  /** False for those who may only read, and while the document is locked or archived. */
  isEditable: boolean
  /** The text as it stands now, with what isn't stored yet. */
  content: () => RichDocument
  /** Stores at once what is typed: before the text is copied, sent or shared. */
  flush: () => Promise<void>
  variables: Variables
  /** The names of what another app's record fills in, which can't be changed here. */
  given: readonly string[]
  /** All that stands for the names in the text: the variables, and the recipients' names and addresses. */
  values: Variables
  /** Takes all variables; only what differs is written. */
  changeVariables: (variables: Variables) => Promise<void>
  changeSetup: (setup: Partial<PageSetup>) => Promise<void>
  branding: DocumentBranding
  /** The document as it is printed, saved and sent: `writePdf(await paper())` tells where its fields lie. */
  paper: () => Promise<Paper>
  changeStatus: (status: DocumentStatus) => Promise<void>
  /** Puts another text in place of this one, which is kept as a version first. */
  replaceText: (content: RichDocument, reason: string) => Promise<void>
}

const OpenDocumentContext = createContext<OpenDocument | undefined>(undefined)

export const OpenDocumentProvider = OpenDocumentContext.Provider

export const useOpenDocument = (): OpenDocument =>
  useRequired(OpenDocumentContext, 'useOpenDocument must be used beside an open document')
