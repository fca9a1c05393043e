import type { PortalAnswer } from '#lib/equity/personEquity.ts'
import { HeroStat, PortalHero } from '../PortalHero.tsx'
import { amountText, dateText, priceText } from '../portalFormats.ts'

/** The answer to the first question: what is it worth? */
export function WorthHero({ equity }: { equity: PortalAnswer }) {
  const { company, name, value, unvestedValue, fmv, nextVest, holdings, grants, vested } = equity
  const holdsNothing = holdings.length === 0 && grants.length === 0
  const hint = holdsNothing
    ? `${company.name} has no shares or options on record for this address. If that is wrong, ask the company to check it.`
    : value === null
      ? `${company.name} has not said what a share is worth.`
      : vested.shares === 0 && holdings.length === 0 && nextVest
        ? `Nothing has vested yet. The first shares do on ${dateText(nextVest.date)}.`
        : 'Vested shares and options, before tax. An estimate, not an offer.'
  return (
    <PortalHero
      logoUrl={company.logoUrl}
      color={company.brandColor}
      title={company.name}
      subtitle={name}
    >
      <HeroStat
        large
        label={holdsNothing ? 'Your equity' : 'Worth today'}
        value={
          holdsNothing
            ? 'Nothing yet'
            : value === null
              ? 'Not valued yet'
              : amountText(value, company.currency)
        }
        hint={hint}
      />
      {Boolean(unvestedValue) && (
        <HeroStat label="Still to vest" value={amountText(unvestedValue ?? 0, company.currency)} />
      )}
      {fmv && (
        <HeroStat
          label="Value per share"
          value={priceText(fmv.price, company.currency)}
          hint={`Since ${dateText(fmv.date)}`}
        />
      )}
    </PortalHero>
  )
}
