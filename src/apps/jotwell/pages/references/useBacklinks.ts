import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'

export interface Backlink {
  sourcePageId: string
  title: string
  icon: string | null
  referenceType: string
}

const none: Backlink[] = []

const backlinkList = (pageId: string) =>
  tableQuery({
    key: ['backlinks', pageId],
    tables: ['page_references', 'pages'],
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('page_references')
          .select(
            'source_page_id, reference_type, source:pages!page_references_source_page_id_fkey(id, title, icon, deleted_at)',
          )
          .eq('target_page_id', pageId)
          .order('created_at')
          .order('id')
          .abortSignal(signal),
      )
      const links = new Map<string, Backlink>()
      for (const { source, reference_type } of rows ?? []) {
        if (!source || source.deleted_at || links.has(source.id)) continue
        links.set(source.id, {
          sourcePageId: source.id,
          title: source.title || 'Untitled',
          icon: source.icon,
          referenceType: reference_type,
        })
      }
      return [...links.values()]
    },
  })

/** The pages that link to a page or mention it, kept in step with what others write. */
export function useBacklinks(pageId: string) {
  useLiveRows(['page_references'], 'target_page_id', pageId)
  const { data: backlinks = none, isLoading, refetch } = useQuery(backlinkList(pageId))
  return { backlinks, isLoading, refetch }
}
