import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { inParts } from '#core/data/inParts.ts'
import { refreshTables } from '#core/data/queries.ts'
import { isObject, readList } from '#lib/read.ts'

export interface PageReference {
  targetPageId: string
  type: 'link' | 'mention'
}

const kinds: Record<string, PageReference['type']> = { pageLink: 'link', pageMention: 'mention' }
const keyOf = ({ targetPageId, type }: PageReference) => `${targetPageId} ${type}`

/** The pages that a document links to or mentions, each once. It may come as JSON text, a list or one node. */
export function extractPageReferences(content: unknown): PageReference[] {
  const found = new Map<string, PageReference>()
  const walk = (node: unknown) => {
    if (!isObject(node)) return
    const type = kinds[String(node.type)]
    const attrs = isObject(node.attrs) ? node.attrs : {}
    const targetPageId = attrs.pageId || attrs['page-id']
    if (type && typeof targetPageId === 'string' && targetPageId) {
      const reference = { targetPageId, type }
      if (!found.has(keyOf(reference))) found.set(keyOf(reference), reference)
    }
    readList(node.content).forEach(walk)
  }
  const document = typeof content === 'string' ? parsed(content) : content
  if (Array.isArray(document)) document.forEach(walk)
  else walk(document)
  return [...found.values()]
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Brings a page's stored references in line with its document. */
export async function syncPageReferences(
  sourcePageId: string,
  workspaceId: string,
  document: unknown,
): Promise<void> {
  const wanted = extractPageReferences(document).filter(
    ({ targetPageId }) => targetPageId !== sourcePageId,
  )
  const { data: stored, error } = await supabase
    .from('page_references')
    .select('id, target_page_id, reference_type')
    .eq('source_page_id', sourcePageId)
  if (error) {
    console.error('Failed to load existing page references:', error)
    return
  }
  const known = new Map(
    stored.map((row) => [`${row.target_page_id} ${row.reference_type}`, row.id]),
  )
  const missing = wanted.filter((reference) => !known.has(keyOf(reference)))
  for (const reference of wanted) known.delete(keyOf(reference))
  const report = (failure: string) => (cause: unknown) => console.error(failure, cause)
  await Promise.all([
    removeStale([...known.values()]).catch(report('Failed to delete stale page references:')),
    add(sourcePageId, workspaceId, missing).catch(report('Failed to insert page references:')),
  ])
  if (known.size + missing.length > 0) void refreshTables(['page_references'])
}

/** Stores the references of many new pages, all of which link to pages that are there. */
export async function addPageReferences(
  workspace_id: string,
  documents: ReadonlyMap<string, unknown>,
): Promise<void> {
  const rows = [...documents].flatMap(([source_page_id, document]) =>
    extractPageReferences(document)
      .filter(({ targetPageId }) => targetPageId !== source_page_id)
      .map(({ targetPageId: target_page_id, type: reference_type }) => ({
        source_page_id,
        target_page_id,
        workspace_id,
        reference_type,
      })),
  )
  const most = 500
  for (let at = 0; at < rows.length; at += most) {
    const { error } = await supabase.from('page_references').insert(rows.slice(at, at + most))
    // The pages themselves are there; their next change stores what is missing.
    if (error) console.error('Failed to insert page references:', error)
  }
  if (rows.length > 0) void refreshTables(['page_references'])
}

const removeStale = (ids: string[]) =>
  inParts(ids, (part) => supabase.from('page_references').delete().in('id', part).select('id'))

async function add(source_page_id: string, workspace_id: string, missing: PageReference[]) {
  if (missing.length === 0) return
  // One link to a page that was deleted for good would keep all the others out.
  const targets = missing.map(({ targetPageId }) => targetPageId)
  const there = await inParts(targets, (part) => supabase.from('pages').select('id').in('id', part))
  const ids = new Set(there.map(({ id }) => id))
  const rows = missing
    .filter(({ targetPageId }) => ids.has(targetPageId))
    .map(({ targetPageId: target_page_id, type: reference_type }) => ({
      source_page_id,
      target_page_id,
      workspace_id,
      reference_type,
    }))
  if (rows.length === 0) return
  // Another window may have been quicker with some of them.
  dataOf(
    await supabase.from('page_references').upsert(rows, {
      onConflict: 'source_page_id,target_page_id,reference_type',
      ignoreDuplicates: true,
    }),
  )
}
