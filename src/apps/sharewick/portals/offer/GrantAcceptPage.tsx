import { CalendarDays, CircleCheck, CircleX, Clock, Coins, FileText, Hourglass } from 'lucide-react'
import { useEffect } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { dayOf } from '#lib/day.ts'
import { grantTypeOf, isStockAward } from '#lib/grants/grant.ts'
import type { GrantOffer } from '#lib/grants/offer.ts'
import { HeroStat, PortalHero } from '../PortalHero.tsx'
import { PortalShell } from '../PortalShell.tsx'
import { countText, dateText, priceText } from '../portalFormats.ts'
import { DecisionForm } from './DecisionForm.tsx'
import { GrantFactTile } from './GrantFactTile.tsx'
import { GrantNotesSection } from './GrantNotesSection.tsx'
import { type Outcome, useGrantOffer } from './useGrantOffer.ts'
import { VestingSchedulePreview } from './VestingSchedulePreview.tsx'
import { VestingTriggerTerms } from './VestingTriggerTerms.tsx'

const typeNames: Record<string, string> = {
  iso: 'Incentive stock options',
  nso: 'Stock options',
  sar: 'Appreciation rights',
  rsu: 'Stock units',
  rsa: 'Stock award',
}

/** An offered grant: its terms, and the two answers to it. */
export default function GrantAcceptPage() {
  const { token = '' } = useParams()
  const { offer, outcome, error, isOwn, isGone, load, ...decision } = useGrantOffer(token)
  const company = offer?.company.name

  useEffect(() => {
    document.title = company ? `Equity offer · ${company}` : 'Equity offer'
  }, [company])

  if (outcome) return <Decided outcome={outcome} offer={offer} isOwn={isOwn} error={error} />
  if (!offer) {
    return error ? (
      <OutsideMessage title="This offer can't be shown" onRetry={isGone ? undefined : load}>
        {error}
      </OutsideMessage>
    ) : (
      <PortalShell>
        <div role="status" aria-label="Loading" className="flex flex-col gap-4">
          <Skeleton className="h-44 w-full rounded-2xl" />
          <Skeleton className="h-40 w-full rounded-2xl" />
        </div>
      </PortalShell>
    )
  }

  const { grant } = offer
  return (
    <PortalShell color={offer.company.brandColor}>
      <PortalHero
        logoUrl={offer.company.logoUrl}
        color={offer.company.brandColor}
        title={offer.company.name}
        subtitle={`An offer for ${offer.recipientName}`}
      >
        <HeroStat
          large
          label={typeNames[grantTypeOf(grant)] ?? 'Shares'}
          value={countText(grant.shares_granted)}
          hint={
            offer.expiresAt ? `Open until ${dateText(dayOf(new Date(offer.expiresAt)))}` : undefined
          }
        />
      </PortalHero>
      {error && <Notice tone="warning">{error}</Notice>}
      <dl className="grid grid-cols-2 gap-3">
        {!isStockAward(grant) && (
          <GrantFactTile
            icon={Coins}
            label="Strike price"
            value={priceText(grant.strike_price ?? 0, offer.company.currency)}
          />
        )}
        <GrantFactTile icon={CalendarDays} label="Grant date" value={dateText(grant.grant_date)} />
        <GrantFactTile
          icon={Clock}
          label="Vests over"
          value={`${grant.vesting_period_months ?? 48} months`}
        />
        {grant.expiration_date && (
          <GrantFactTile
            icon={Hourglass}
            label="Exercise until"
            value={dateText(grant.expiration_date)}
          />
        )}
      </dl>
      <VestingSchedulePreview grant={grant} formatDate={dateText} />
      <VestingTriggerTerms grant={grant} />
      <GrantNotesSection notes={offer.notes} />
      <DecisionForm link={token} {...decision} error={error} />
    </PortalShell>
  )
}

const outcomes = {
  accepted: { icon: CircleCheck, ink: 'text-success', title: 'You accepted the grant' },
  declined: { icon: CircleX, ink: 'text-muted-foreground', title: 'This offer is closed' },
  expired: { icon: FileText, ink: 'text-muted-foreground', title: 'This offer has expired' },
}

function Decided({
  outcome,
  offer,
  isOwn,
  error,
}: {
  outcome: Outcome
  offer?: GrantOffer
  isOwn: boolean
  error?: string
}) {
  const { icon: Icon, ink, title } = outcomes[outcome]
  const company = offer?.company.name ?? 'The company'
  const told = `${company} has been told. You can close this page.`
  const next = {
    accepted: told,
    declined: isOwn ? told : `It was declined, or ${company} has taken it back.`,
    expired: `Ask ${offer ? company : 'the company'} for a new one.`,
  }
  return (
    <OutsideMessage
      icon={<Icon aria-hidden className={`mb-4 size-12 ${ink}`} />}
      title={isOwn && outcome === 'declined' ? 'You declined the offer' : title}
    >
      {error ?? next[outcome]}
    </OutsideMessage>
  )
}
