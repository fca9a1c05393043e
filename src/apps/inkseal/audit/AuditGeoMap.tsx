import { MapPinOff } from 'lucide-react'
import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { sum } from '#lib/number.ts'
import { auditActionLabel } from '#lib/signing/auditActions.ts'
import { plural } from '#lib/text.ts'
import type { SigningAuditEntry } from '../records/audit.ts'
import {
  type AuditCountrySummary,
  aggregateAuditGeography,
  countryFlag,
  countUnknown,
  type Region,
  regionColors,
} from './geography.ts'
import { landOutline } from './landOutline.ts'

interface AuditGeoMapProps {
  entries: readonly SigningAuditEntry[]
  isLoading: boolean
}

/** Where the latest events came from. */
export default function AuditGeoMap({ entries, isLoading }: AuditGeoMapProps) {
  const countries = useMemo(() => aggregateAuditGeography(entries), [entries])
  const unknown = countUnknown(entries)
  if (isLoading) return <ListSkeleton items={5} />
  if (countries.length === 0) {
    return (
      <EmptyHint
        icon={MapPinOff}
        title="Places are not recorded"
        hint="Nothing here looks up where a network address lies. The addresses themselves stand in the timeline."
      />
    )
  }
  const regions = Object.keys(regionColors) as Region[]
  const eventsIn = (region: Region) =>
    sum(countries.filter((one) => one.region === region).map(({ events }) => events))
  return (
    <div className="flex flex-col gap-5">
      <dl className="grid grid-cols-3 gap-3 lg:grid-cols-6">
        {regions.map((region) => (
          <div key={region} className="rounded-lg border bg-card px-3 py-2">
            <dt className="flex items-center gap-1.5 whitespace-nowrap text-muted-foreground text-xs">
              <span
                aria-hidden
                className="size-2 shrink-0 rounded-full"
                style={{ background: regionColors[region] }}
              />
              {region}
            </dt>
            <dd className="font-semibold tabular-nums">{eventsIn(region)}</dd>
          </div>
        ))}
        <div className="rounded-lg border border-dashed px-3 py-2">
          <dt className="text-muted-foreground text-xs">Unknown</dt>
          <dd className="font-semibold tabular-nums">{unknown}</dd>
        </div>
      </dl>
      <WorldMap countries={countries} />
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3">
        {countries.map((country) => (
          <li key={country.code}>
            <Card className="flex h-full flex-col gap-2">
              <p className="flex items-center gap-2 font-medium">
                <span aria-hidden>{countryFlag(country.code)}</span>
                {country.country}
                <span className="ml-auto tabular-nums">{country.events}</span>
              </p>
              <Bar
                fraction={country.events / countries[0]!.events}
                color={regionColors[country.region]}
              />
              <p className="text-muted-foreground text-xs">
                {plural(country.signers, 'signer')} · last {writeMoment(country.lastActivity)}
              </p>
              <p className="text-xs">
                {country.cities.map(({ name, events }) => `${name} ${events}`).join(' · ')}
              </p>
              <p className="text-muted-foreground text-xs">
                {country.topActions
                  .map(({ action, count }) => `${auditActionLabel(action)} ${count}`)
                  .join(' · ')}
              </p>
            </Card>
          </li>
        ))}
      </ul>
    </div>
  )
}

/** Flat, with a dot for each country. The list below says the same. */
function WorldMap({ countries }: { countries: readonly AuditCountrySummary[] }) {
  const most = countries[0]?.events ?? 1
  return (
    <svg aria-hidden viewBox="0 0 360 142" className="max-h-96 w-full rounded-lg border bg-card">
      <path d={landOutline} className="fill-accent" />
      {countries.map(({ code, lat, lng, events, region }) => (
        <g key={code} transform={`translate(${lng + 180} ${84 - lat})`}>
          <circle
            r={2 + 4 * Math.sqrt(events / most)}
            fill={regionColors[region]}
            fillOpacity={0.35}
          />
          <circle r={1.2} fill={regionColors[region]} />
          <text x={2} y={-2} fontSize={4} className="fill-foreground font-medium">
            {code}
          </text>
        </g>
      ))}
    </svg>
  )
}
