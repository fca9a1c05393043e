/*
 * Lists the openings of one shared proposal, each with a viewer and a moment. The records are read
 * by share, and QueryView picks what to show from the query: the loading text, the failure, the
 * empty note or the rows. A blank viewer_name falls through to the email, and a blank email to the
 * general wording.
 */
import { defineRecords } from '#core/data/records.ts'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'

/**
 * The order matters to the cap: with the newest first, a limit of 50 leaves out the oldest views.
 */
const views = defineRecords({
  table: 'dealwright_deal_share_views',
  key: 'dealwright-share-views',
  scope: 'share_id',
  order: [['created_at', 'desc']],
  atMost: 50,
})

/** Who opened a proposal, and when. Whoever has the link needs no name for it. */
export function ShareViews({ shareId }: { shareId: string }) {
  const { query } = views.useList(shareId)
  const { moment: writeMoment } = useNotation()
  return (
    <QueryView
      query={query}
      failure="The views could not be loaded."
      loading={<p className="text-muted-foreground text-xs">Loading…</p>}
      empty={<p className="text-muted-foreground text-xs">Nobody has opened it yet.</p>}
    >
      {(rows) => (
        <ul className="max-h-32 overflow-y-auto text-xs">
          {rows.map(({ id, viewer_name, viewer_email, created_at }) => (
            <li key={id} className="flex justify-between gap-2 py-0.5">
              <span className="truncate">
                {viewer_name || viewer_email || 'Somebody with the link'}
              </span>
              <time dateTime={created_at} className="text-muted-foreground tabular-nums">
                {writeMoment(created_at)}
              </time>
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}
