import { supabase } from '#core/data/client.ts'
import { containing, containingInGroup } from '#lib/searchPattern.ts'
import { parseSearchQuery } from './parseSearchQuery.ts'

export interface AgreementSearchResult {
  id: string
  type: 'document' | 'template' | 'contact'
  title: string
  subtitle: string
  status?: string
  matchedField?: string
}

const eitherHolds = (text: string) =>
  `name.ilike.${containingInGroup(text)},email.ilike.${containingInGroup(text)}`

/** A group that can't be read leaves the others. */
async function rowsOf<T>(answer: PromiseLike<{ data: T[] | null }>): Promise<T[]> {
  try {
    return (await answer).data ?? []
  } catch {
    return []
  }
}

/**
 * A quick look at what a text may mean in a workspace: the first agreements, templates and contacts.
 * The list of agreements finds all of them.
 */
export async function searchAgreements(
  workspaceId: string,
  query: string,
  signal: AbortSignal,
): Promise<AgreementSearchResult[]> {
  const { text, status, signer, tag, docType } = parseSearchQuery(query)
  const pattern = containing(text)
  const signed =
    signer &&
    new Set(
      (
        await rowsOf(
          supabase
            .from('inkseal_signers')
            .select('document_id, name, email, inkseal_documents!inner (workspace_id)')
            .eq('inkseal_documents.workspace_id', workspaceId)
            .or(eitherHolds(signer))
            .limit(50)
            .abortSignal(signal),
        )
      ).map(({ document_id }) => document_id),
    )

  let documents = supabase
    .from('inkseal_documents')
    .select('id, title, status, document_type, tags')
    .eq('workspace_id', workspaceId)
  if (text) documents = documents.ilike('title', pattern)
  if (status) documents = documents.eq('status', status)
  if (docType) documents = documents.eq('document_type', docType)
  if (tag) documents = documents.contains('tags', [tag])
  if (signed) documents = documents.in('id', [...signed])

  const [agreements, templates, contacts] = await Promise.all([
    rowsOf(documents.limit(15).abortSignal(signal)),
    text
      ? rowsOf(
          supabase
            .from('inkseal_templates')
            .select('id, name, category')
            .eq('workspace_id', workspaceId)
            .ilike('name', pattern)
            .limit(8)
            .abortSignal(signal),
        )
      : [],
    text
      ? rowsOf(
          supabase
            .from('inkseal_contacts')
            .select('id, name, email')
            .eq('workspace_id', workspaceId)
            .or(eitherHolds(text))
            .limit(8)
            .abortSignal(signal),
        )
      : [],
  ])
  const matchedField = tag ? `tag: ${tag}` : status && `status: ${status}`
  return [
    ...agreements.map((one) => ({ ...toResult(one), ...(matchedField && { matchedField }) })),
    ...templates.map(({ id, name, category }) => {
      return { id, type: 'template' as const, title: name, subtitle: category || 'Template' }
    }),
    ...contacts.map(({ id, name, email }) => {
      return { id, type: 'contact' as const, title: name, subtitle: email }
    }),
  ]
}

interface FoundAgreement {
  id: string
  title: string
  status: string
}

export const toResult = ({ id, title, status }: FoundAgreement): AgreementSearchResult => ({
  id,
  type: 'document',
  title,
  subtitle: status,
  status,
})
