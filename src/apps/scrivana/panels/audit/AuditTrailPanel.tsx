import { useInfiniteQuery } from '@tanstack/react-query'
import { ScrollText } from 'lucide-react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isObject, readText } from '#lib/read.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { activityWords } from './activityWords.ts'

const tables = ['scrivana_activity'] as const
const pageLength = 50

/** Everything that happened to the document, the latest first. */
export default function AuditTrailPanel({ onClose }: OverlayProps) {
  const { document } = useOpenDocument()
  useLiveRows(tables, 'document_id', document.id)
  const query = useInfiniteQuery({
    queryKey: ['scrivana-activity', document.id],
    meta: { tables },
    initialPageParam: 0,
    queryFn: async ({ pageParam, signal }) =>
      (dataOf(
        await supabase
          .from('scrivana_activity')
          .select()
          .eq('document_id', document.id)
          .order('created_at', { ascending: false })
          .order('id')
          .range(pageParam, pageParam + pageLength - 1)
          .abortSignal(signal),
      ) ?? []) as Row<'scrivana_activity'>[],
    getNextPageParam: (last, pages) =>
      last.length === pageLength ? pages.length * pageLength : undefined,
  })
  const entries = query.data?.pages.flat()
  const nameOf = usePeople((entries ?? []).map(({ created_by }) => created_by))
  const now = new Date()
  return (
    <SidePanel title="Audit Trail" onClose={onClose} className="w-72">
      <QueryView
        query={{ data: entries, error: query.error, refetch: query.refetch }}
        failure="The history could not be loaded."
        empty={
          <EmptyHint
            icon={ScrollText}
            title="Nothing here yet"
            hint="Changes of status, approvals, links and signatures will be listed here."
          />
        }
      >
        {(list) => (
          <ol className="flex flex-col gap-3 p-1">
            {list.map(({ id, action, details, created_by, created_at }) => {
              const { name, avatarUrl } = nameOf(created_by)
              const { absolute, relative } = formatEventTime(created_at, now)
              const comment = isObject(details) ? readText(details.comment, '') : ''
              return (
                <li key={id} className="flex gap-2.5">
                  <Avatar name={created_by ? name : '✓'} src={avatarUrl} className="size-6" />
                  <div className="min-w-0 flex-1">
                    <p>
                      {created_by && <span className="font-medium">{name} </span>}
                      {activityWords(action, details)}
                    </p>
                    {comment && (
                      <p className="whitespace-pre-wrap text-muted-foreground">“{comment}”</p>
                    )}
                    <time
                      dateTime={created_at}
                      title={absolute}
                      className="text-muted-foreground text-xs"
                    >
                      {relative}
                    </time>
                  </div>
                </li>
              )
            })}
          </ol>
        )}
      </QueryView>
      {query.hasNextPage && (
        <Button
          variant="ghost"
          className="mt-2 w-full"
          busy={query.isFetchingNextPage}
          onClick={() => void query.fetchNextPage()}
        >
          Show earlier
        </Button>
      )}
    </SidePanel>
  )
}
