/*
 * Draws campaigns as a grid of cards, each of them a button that opens its campaign in the frame.
 * The figures arrive as a list of their own and are matched to the campaigns by id, while revenue
 * is worked out per card by earnedBy. Opens and clicks depend on the delivered count and on
 * countsOpens, and a value that is missing appears as a dash.
 */
import { FlaskConical, Mail, Repeat } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { writeShortDate } from '#core/ui/notation.ts'
import { sendRates } from '#lib/marketing/rates.ts'
import { lookOf } from '../parts/campaignLooks.ts'
import type { Campaign, CampaignFigures } from '../records/campaigns.ts'
import { earnedBy, type Revenue } from '../records/revenue.ts'

/**
 * Types that are not listed here get the Mail icon.
 */
const icons: Record<string, Icon> = { ab_test: FlaskConical, automated: Repeat, drip: Repeat }

interface CampaignCardsProps {
  campaigns: readonly Campaign[]
  figures: readonly CampaignFigures[]
  revenue: readonly Revenue[] | undefined
  /**
   * When false, the click rate is held back as well as the open rate.
   */
  countsOpens: boolean
}

/** Campaigns side by side, each with what it brought. */
export function CampaignCards({ campaigns, figures, revenue, countsOpens }: CampaignCardsProps) {
  const { open } = useFrame()
  // Built once per render so that each card finds its figures directly instead of searching the
  // list. If a campaign had two entries, the later one would win.
  const countsOf = new Map(figures.map((counts) => [counts.campaign_id, counts]))
  return (
    <ul className="grid min-h-0 grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] content-start gap-3 overflow-y-auto">
      {campaigns.map((campaign) => {
        const { id, name, subject, type, status, tags, updated_at } = campaign
        const Icon = icons[type] ?? Mail
        // Undefined for a campaign without figures. Its card then leaves out the whole row of
        // opens, clicks and revenue, as it does when nothing was sent.
        const counts = countsOf.get(id)
        // Rates need at least one delivered mail. With 50 sent and none delivered the row still
        // appears, but opens and clicks show a dash.
        const rates = counts?.delivered && countsOpens ? sendRates(counts) : undefined
        // The percent sign is part of the value, so a real rate of zero is the text "0%" and is
        // shown. Only a missing rate turns into a dash.
        const cells = [
          { label: 'Opens', value: rates && `${rates.openRate}%` },
          { label: 'Clicks', value: rates && `${rates.clickRate}%` },
          { label: 'Revenue', value: earnedBy(revenue, [id]).text },
        ]
        // A card has room for two tags; a campaign with five shows the first two without a hint of
        // the rest. The title on each figure gives the full value when the cell cuts it off.
        return (
          <li key={id}>
            <button
              type="button"
              className="h-full w-full rounded-lg text-left"
              onClick={() => open(`campaign/${id}`)}
            >
              <Card interactive className="flex h-full flex-col gap-3">
                <span className="flex items-center gap-2">
                  <Icon aria-hidden className="size-4 text-muted-foreground" />
                  <StatusBadge tone={lookOf(status).tone}>{lookOf(status).label}</StatusBadge>
                </span>
                <span className="min-w-0">
                  <span className="block truncate font-medium">{name}</span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {subject || 'No subject'}
                  </span>
                </span>
                {counts && counts.sent > 0 && (
                  <span className="grid grid-cols-3 gap-2">
                    {cells.map(({ label, value }) => (
                      <span key={label} className="min-w-0">
                        <span className="block text-muted-foreground text-xs">{label}</span>
                        <span
                          className="block truncate font-medium tabular-nums"
                          title={value || undefined}
                        >
                          {value || '—'}
                        </span>
                      </span>
                    ))}
                  </span>
                )}
                <span className="mt-auto flex min-w-0 items-center gap-1">
                  {tags.slice(0, 2).map((tag) => (
                    <Badge key={tag}>{tag}</Badge>
                  ))}
                  <span className="ml-auto text-muted-foreground text-xs">
                    {writeShortDate(updated_at)}
                  </span>
                </span>
              </Card>
            </button>
          </li>
        )
      })}
    </ul>
  )
}
