/*
 * Shows with what and where people open their mail. Both components ask devicesOf for the rows of
 * a chosen number of days and split them by `kind`: the first uses devices and mail programs, the
 * second countries, with devices only feeding its advice. Picking another period changes `days`
 * and with it the query. Opens without a known device or country stay in the totals, but are kept
 * out of the headline figures that name a device or a place.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { devicesOf, useAudienceFigures } from '../parts/figureQueries.ts'
import { BarList, count, NothingSent, PeriodChoice } from '../parts/pieces.tsx'
import { countryName, geoInsights, normaliseDevice } from './timeRules.ts'

/** With what people read. */
export default function Devices() {
  const { workspaceId } = useMarketing()
  const [days, setDays] = useState(90)
  const query = useQuery(devicesOf(workspaceId, days))
  // These figures don't depend on the chosen period. Their query isn't shown through a QueryView
  // either, so while it loads or after it fails the page still appears.
  const { query: audience } = useAudienceFigures()
  // Both fall back to 0 while there are no figures, and with `any` at 0 the share reads as a dash
  // instead of being divided by zero.
  const { several_devices: several = 0, any_device: any = 0 } = audience.data?.grades ?? {}
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView query={query} empty={<NothingSent />}>
        {(rows) => {
          // Copies each row under its normalised name, leaving the query's own rows untouched. The
          // comparisons with 'Unknown' and 'Mobile' below rely on these names.
          const devices = rows
            .filter(({ kind }) => kind === 'device')
            .map((row) => ({ ...row, name: normaliseDevice(row.name) }))
          // Nothing is sorted here. "Most used" takes the first program that isn't 'Other' and the
          // list takes the first eight, so both rely on the rows coming with the most opened
          // first.
          const programs = rows.filter(({ kind }) => kind === 'browser')
          const opens = sum(devices.map((row) => row.opens))
          // The base for the share of phones, since an open with a hidden device says nothing
          // either way. Of 1000 opens with 400 unknown and 150 on a phone, the share is 150 of
          // 600, so 25% and not 15%. The 400 appear as a detail under the opens.
          const known = sum(
            devices.filter(({ name }) => name !== 'Unknown').map((row) => row.opens),
          )
          const mobile = sum(
            devices.filter(({ name }) => name === 'Mobile').map((row) => row.opens),
          )
          return (
            <>
              <FigureRow>
                <Figure
                  label="Opens"
                  value={count(opens)}
                  detail={
                    known < opens
                      ? `${count(opens - known)} by a mail service, which hides the device`
                      : undefined
                  }
                />
                <Figure label="On a phone" value={known ? `${percent(mobile, known)}%` : '—'} />
                <Figure
                  label="Most used"
                  value={programs.find(({ name }) => name !== 'Other')?.name ?? 'N/A'}
                />
                <Figure
                  label="Readers with several devices"
                  value={any ? `${percent(several, any)}%` : '—'}
                />
              </FigureRow>
              <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
                <ChartCard
                  title="Devices"
                  kind="pie"
                  data={devices.map((row) => ({ name: row.name, value: row.opens }))}
                  xKey="name"
                  series={[{ key: 'value', label: 'Opens' }]}
                />
                <BarList
                  title="Mail programs"
                  items={programs.slice(0, 8).map((row) => ({
                    id: row.name,
                    label: row.name,
                    value: row.opens,
                    text: `${counted(row.opens, 'open')} · ${counted(row.clicks, 'click')}`,
                  }))}
                />
              </div>
            </>
          )
        }}
      </QueryView>
    </>
  )
}

/** Where people read. */
export function Geography() {
  const { workspaceId } = useMarketing()
  // A period of its own, starting at 30 days where Devices starts at 90.
  const [days, setDays] = useState(30)
  const query = useQuery(devicesOf(workspaceId, days))
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView query={query} empty={<NothingSent />}>
        {(rows) => {
          const countries = rows.filter(({ kind }) => kind === 'country')
          // Countries that can be named. The first of them is shown as the one most read in, which
          // again relies on the order of the rows. When this list is shorter than `countries`, the
          // note about unknown ones appears at the bottom.
          const places = countries.filter(({ name }) => name !== 'Unknown')
          // Unknown countries are included, so the shares in the list are parts of everything:
          // with 200 opens, 50 of them unknown, a country with 60 shows 30%, not 40%. The list
          // stops at 20 entries, but the shares still refer to all.
          const opens = sum(countries.map((row) => row.opens))
          const clicks = sum(countries.map((row) => row.clicks))
          // The advice gets the countries with the unknown ones among them, and the devices under
          // their raw names, not normalised as in Devices.
          return (
            <>
              <FigureRow>
                <Figure label="Countries" value={places.length} />
                <Figure
                  label="Most read in"
                  value={places[0] ? countryName(places[0].name) : '—'}
                />
                <Figure label="Opens" value={count(opens)} />
                <Figure label="Clicks" value={count(clicks)} />
              </FigureRow>
              <AdviceList
                advice={geoInsights(
                  countries,
                  rows.filter(({ kind }) => kind === 'device'),
                )}
              />
              <BarList
                title="Countries"
                items={countries.slice(0, 20).map((row) => ({
                  id: row.name,
                  label: countryName(row.name),
                  value: row.opens,
                  color: row.name === 'Unknown' ? 'var(--muted-foreground)' : undefined,
                  text: `${counted(row.opens, 'open')} (${percent(row.opens, opens)}%) · ${counted(row.clicks, 'click')} (${percent(row.clicks, clicks)}%)`,
                }))}
              />
              {places.length < countries.length && (
                <p className="text-muted-foreground text-xs">
                  Unknown are those whose mail service loads pictures for them.
                </p>
              )}
            </>
          )
        }}
      </QueryView>
    </>
  )
}
