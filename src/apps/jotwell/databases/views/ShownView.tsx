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
  const { view } = props
  if (view.type === 'table') {
    return <InlineDatabaseTable {...props} view={{ ...view, onChange }} />
  }
  const Layout = layouts[view.type]
  return <Layout {...props} />
}
