/*
 * Sums up one marketplace row as a card that can be clicked anywhere, although only the title is a
 * button: its after layer is stretched over the card, which has to stay relative to hold that
 * layer. The caller decides what opening means.
 */
import { Download, Star } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { categoryName, languageName } from '../parts/choices.ts'
import type { MarketTemplate } from '../records/market.ts'
import { Price } from './Price.tsx'

/** A template of the marketplace, as curators let it in. */
export function MarketCard({ row, onOpen }: { row: MarketTemplate; onOpen: () => void }) {
  const write = useFixed()
  // Being bought outranks the price in the badge: a bought template at 900 reads Bought, an
  // unbought one shows its price in the primary tone, and one at 0 reads Free in the neutral tone.
  // Ratings and installs are left out while they are 0.
  return (
    <Card interactive className="relative flex h-full flex-col gap-2">
      <div className="flex items-start gap-2">
        <button
          type="button"
          dir="auto"
          onClick={onOpen}
          className="min-w-0 flex-1 text-left font-medium after:absolute after:inset-0"
        >
          {row.title}
        </button>
        <Badge tone={row.is_bought ? 'success' : row.price_minor > 0 ? 'primary' : 'neutral'}>
          {row.is_bought ? 'Bought' : <Price minor={row.price_minor} currency={row.currency} />}
        </Badge>
      </div>
      <p className="line-clamp-2 text-muted-foreground">{row.summary || 'No summary available'}</p>
      <p className="mt-auto flex flex-wrap items-center gap-x-3 gap-y-1 pt-1 text-muted-foreground text-xs">
        <span className="mr-auto">
          {[row.publisher, categoryName(row.category_id), languageName(row.primary_language)].join(
            ' · ',
          )}
        </span>
        {row.rating_count > 0 && (
          <span className="flex items-center gap-1">
            <Star aria-label="Rating" className="size-3 fill-current text-warning" />
            {write(row.avg_rating)}
          </span>
        )}
        {row.install_count > 0 && (
          <span className="flex items-center gap-1">
            <Download aria-label="Installs" className="size-3" /> {row.install_count}
          </span>
        )}
      </p>
    </Card>
  )
}
