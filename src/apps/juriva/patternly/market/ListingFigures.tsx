/*
 * Joins two queries about one template: its marketplace row fills the three tiles, and its series
 * of views fills the total and the sparkline below them.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Eye, Star } from 'lucide-react'
import { useFixed } from '#core/ui/numberLocale.ts'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import { sum } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { marketplace, templateViewSeries } from '../records/market.ts'
import { MarketplaceStatTile } from './MarketplaceStatTile.tsx'

/**
 * Used both for the query and in the sentence below, so the stated period matches the one asked
 * for.
 */
const days = 30

/** What became of one's own template in the marketplace. */
export function ListingFigures({ templateId }: { templateId: string }) {
  const { workspaceId } = usePatternly()
  const write = useFixed()
  // Asks for a list of one and takes its first row. While it loads, or if the answer is empty, row
  // is undefined and the whole section is left out.
  const { data: [row] = [] } = useQuery(marketplace(workspaceId, { ids: [templateId] }))
  const { data: series = [] } = useQuery(templateViewSeries(templateId, days))
  if (!row) return null
  // One list feeds both the sum and the sparkline: points of 2, 0 and 5 views give a total of 7.
  const views = series.map((point) => point.views)
  return (
    <section aria-label="In the marketplace" className="flex flex-col gap-2">
      <div className="grid grid-cols-3 gap-2">
        <MarketplaceStatTile
          icon={Star}
          label="Rating"
          value={row.rating_count > 0 ? write(row.avg_rating) : '—'}
          sub={plural(row.rating_count, 'rating')}
        />
        <MarketplaceStatTile icon={Download} label="Installs" value={row.install_count} />
        <MarketplaceStatTile icon={Eye} label="Views" value={row.view_count} />
      </div>
      <div className="flex items-center gap-3 text-muted-foreground text-xs">
        <p className="flex-1">
          {plural(sum(views), 'view')} in {days} days
        </p>
        <Sparkline data={views} width={160} />
      </div>
    </section>
  )
}
