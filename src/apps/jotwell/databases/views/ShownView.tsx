import { writeFigure } from '#core/ui/notation.ts'
import { InlineDatabaseTable } from '../table/InlineDatabaseTable.tsx'
import { BoardView } from './BoardView.tsx'
import { CalendarLayout } from './CalendarLayout.tsx'
import { GalleryView, ListView } from './CardViews.tsx'
import type { DatabaseView } from './databaseView.ts'
import type { LayoutProps } from './rowActions.tsx'
import { TimelineView } from './TimelineView.tsx'

interface ShownViewProps extends LayoutProps {
  view: DatabaseView
  onChange: (change: Partial<DatabaseView>) => void
}

const layouts = {
  board: BoardView,
  calendar: CalendarLayout,
  timeline: TimelineView,
  gallery: GalleryView,
  list: ListView,
}

/** A table in the layout of its view. */
export function ShownView({ onChange, ...props }: ShownViewProps) {
  const { view, table } = props
  const Layout = view.type === 'table' ? undefined : layouts[view.type]
  return (
    <>
      {table.rows.length === 0 && table.rowCount > 0 && (
        <p role="status" className="py-1.5 text-muted-foreground">
          Nothing matches: the filter or search hides{' '}
          {table.rowCount === 1 ? 'the only row' : `all ${writeFigure(table.rowCount)} rows`}.
        </p>
      )}
      {Layout ? (
        <Layout {...props} />
      ) : (
        <InlineDatabaseTable {...props} view={{ ...view, onChange }} />
      )}
    </>
  )
}
