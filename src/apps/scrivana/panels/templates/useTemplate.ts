import { usualTermsOf } from '#apps/fiscora/public.ts'
import { queryClient } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { useDocumentHandlers } from '../../records/useDocumentHandlers.ts'
import { addRecipients } from '../signing/recipients.ts'
import type { Template } from './readTemplate.ts'
import { startTemplate } from './startTemplate.ts'
import { templateWith } from './templates.ts'

/** Begins a new document from a template and opens it. */
export function useTemplate() {
  const { user, profile } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { handleUseTemplate } = useDocumentHandlers()
  return async (template: Template) => {
    const email = user?.email ?? ''
    const name = profile?.display_name || email.split('@')[0] || 'Me'
    const company = companyNameOf(currentWorkspace)
    const terms = await queryClient.fetchQuery(usualTermsOf(currentWorkspace?.id)).catch(() => ({}))
    const priced = templateWith(template.id, terms)
    const { document, recipients } = startTemplate(priced, { name, email, company })
    const made = await handleUseTemplate(document)
    // They appear in the open document. A failure is told, and they can be added there, too.
    if (made && recipients.length > 0) void addRecipients(made.id, recipients)
  }
}
