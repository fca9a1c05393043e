import { useAuth } from '#core/session/AuthProvider.tsx'
import { useDocumentHandlers } from '../../records/useDocumentHandlers.ts'
import { addRecipients } from '../signing/recipients.ts'
import type { Template } from './readTemplate.ts'
import { startTemplate } from './startTemplate.ts'

/** Begins a new document from a template and opens it. */
export function useTemplate() {
  const { user, profile } = useAuth()
  const { handleUseTemplate } = useDocumentHandlers()
  return async (template: Template) => {
    const email = user?.email ?? ''
    const name = profile?.display_name || email.split('@')[0] || 'Me'
    const { document, recipients } = startTemplate(template, { name, email })
    const made = await handleUseTemplate(document)
    // A failure was told; they can be added in the document, too.
    if (made && recipients.length > 0) await addRecipients(made.id, recipients).catch(() => {})
  }
}
