import { CircleCheck, KeyRound } from 'lucide-react'
import type { ReactNode } from 'react'
import type { PortalAnswer } from '#lib/equity/personEquity.ts'
import { sum } from '#lib/number.ts'
import { VestingRing } from '../grants/journey/VestingRing.tsx'
import { DonutLegend, HoldingsDonut } from './equity/HoldingsDonut.tsx'
import { NextVest } from './equity/NextVest.tsx'
import { PortalDocumentList } from './equity/PortalDocumentList.tsx'
import { PortalNotifications } from './equity/PortalNotifications.tsx'
import { PortalPage } from './equity/PortalPage.tsx'
import { PortalStatTile } from './equity/PortalStatTile.tsx'
import { TaxCentre } from './equity/TaxCentre.tsx'
import { WorthHero } from './equity/WorthHero.tsx'
import { countText, priceText } from './portalFormats.ts'

/** One holder's equity: what it is worth, what has vested and what vests next. */
export default function MyEquityPortal() {
  return (
    <PortalPage>
      {({ equity, sessionToken }) => (
        <>
          <WorthHero equity={equity} />
          <PortalNotifications sessionToken={sessionToken} />
          <NextVest equity={equity} />
          <Vesting equity={equity} />
          <Holdings equity={equity} />
          {equity.documents.length > 0 && (
            <Part title="Documents">
              <PortalDocumentList documents={equity.documents} />
            </Part>
          )}
          <TaxCentre equity={equity} />
        </>
      )}
    </PortalPage>
  )
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3">
      <h2 className="mt-2 font-semibold text-lg">{title}</h2>
      {children}
    </section>
  )
}

function Vesting({ equity: { vested, grants } }: { equity: PortalAnswer }) {
  if (vested.of === 0) return null
  return (
    <section className="grid grid-cols-2 gap-4">
      <div className="col-span-2 grid justify-items-center gap-4 rounded-2xl border bg-card p-5">
        <h2 className="justify-self-start font-semibold text-base">Vested so far</h2>
        <VestingRing
          progress={vested.shares / vested.of}
          vestedShares={vested.shares}
          totalShares={vested.of}
        />
      </div>
      <PortalStatTile
        icon={KeyRound}
        tone="emerald"
        label="Can be exercised"
        value={countText(sum(grants.map((grant) => grant.sharesExercisable)))}
      />
      <PortalStatTile
        icon={CircleCheck}
        label="Exercised"
        value={countText(sum(grants.map((grant) => grant.sharesExercised)))}
      />
    </section>
  )
}

function Holdings({ equity: { company, holdings, vested } }: { equity: PortalAnswer }) {
  // Of options alone, the ring has said it all.
  if (holdings.length === 0) return null
  const slices = [
    ...holdings.map(({ name, shares, pricePerShare }) => ({
      name,
      value: shares,
      // Answers that were kept from before may have none.
      detail: pricePerShare ? `at ${priceText(pricePerShare, company.currency)}` : undefined,
    })),
    { name: 'Vested, not exercised', value: Math.max(0, vested.shares - vested.exercised) },
    { name: 'Still to vest', value: vested.of - vested.shares },
  ]
  return (
    <Part title="What you hold">
      <div className="flex flex-col items-center gap-5 rounded-2xl border bg-card p-4 sm:flex-row">
        <HoldingsDonut
          slices={slices}
          centerLabel="in all"
          centerValue={countText(sum(slices.map(({ value }) => value)))}
        />
        <div className="w-full">
          <DonutLegend slices={slices} />
        </div>
      </div>
    </Part>
  )
}
