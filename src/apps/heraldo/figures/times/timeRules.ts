/*
 * Turns counts per hour of the week, and opens by country and device, into rankings, chart totals
 * and written advice. engagementWindows judges an hour by the mails that were sent in it, and its
 * result goes straight into windowInsights, which words the findings. openingTimes reads the same
 * cells but looks only at when opens happened. geoInsights stands apart and works on shares by
 * name, with normaliseDevice and countryName for the wording. Nothing here keeps state between
 * calls, and the lists passed in are not changed.
 */
import { adviceOf } from '#lib/advice.ts'
import { percent } from '#lib/marketing/rates.ts'
import { mean, roundTo, sum } from '#lib/number.ts'

/** What became of the mails that were sent in one hour of the week, and what was opened in it. Sunday is 0. */
export interface WeekHour {
  weekday: number
  hour: number
  sent: number
  delivered: number
  /**
   * Counts mails that were sent in this hour, even if they were opened at another time; the same
   * goes for clicked.
   */
  opened: number
  clicked: number
  /**
   * Counts what was opened during this hour, whenever it was sent. Only openingTimes uses it, and
   * it must not be set against delivered.
   */
  opens: number
}

/**
 * The position is the weekday number of WeekHour, so Sunday has to stay first.
 */
export const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
/**
 * Hours run from 0 to 23. 0 gives 12 AM, 12 gives 12 PM and 13 gives 1 PM, because a remainder of
 * 0 is replaced by 12.
 */
export const hourName = (hour: number) => `${hour % 12 || 12} ${hour < 12 ? 'AM' : 'PM'}`

/** Fewer mails than these make no hour a good or a bad one. */
const fewestMails = 50

/** The hours in which mails were sent, by how many of those very mails were read. */
export function engagementWindows(hours: readonly WeekHour[]) {
  // Opens weigh 60 % and clicks 40 %, and the logarithm lets volume count without drowning the
  // rates. At rates of 40 and 10 the weighted rate is 28: 63 mails give 28 × 6 = 168, and 1023
  // mails give 28 × 10 = 280. The + 1 keeps an hour without mails at 0 instead of minus infinity.
  const cells = hours.map((cell) => {
    const openRate = percent(cell.opened, cell.delivered)
    const clickRate = percent(cell.clicked, cell.delivered)
    return {
      ...cell,
      openRate,
      clickRate,
      raw: (openRate * 0.6 + clickRate * 0.4) * Math.log2(cell.sent + 1),
    }
  })
  // The 0 keeps an empty list from yielding minus infinity.
  const top = Math.max(0, ...cells.map(({ raw }) => raw))
  // Scores are relative to the strongest hour: 168 against a top of 280 is 60. A top of 0 would
  // divide by zero, so then every score is 0. Hours with few mails take part here, so the best
  // ranked hour can have less than 100.
  const scored = cells.map((cell) => ({
    ...cell,
    score: top ? Math.round((cell.raw / top) * 100) : 0,
  }))
  // Filtering makes a new array, so sorting leaves the order of scored alone. Equal scores go by
  // weekday from Sunday, then by hour, which keeps the result the same from call to call.
  const ranked = scored
    .filter(({ sent }) => sent >= fewestMails)
    .sort((a, b) => b.score - a.score || a.weekday - b.weekday || a.hour - b.hour)
  // A day's rate comes from its summed mails, not from the mean of its hourly rates: 10 opened of
  // 10 and 10 of 90 make 20 %, not about 56 %.
  const days = weekdays.map((day, weekday) => {
    const own = hours.filter((cell) => cell.weekday === weekday)
    const [sent = 0, delivered = 0, opened = 0] = (['sent', 'delivered', 'opened'] as const).map(
      (key) => sum(own.map((cell) => cell[key])),
    )
    return { day, sent, openRate: percent(opened, delivered) }
  })
  const all = (key: 'sent' | 'delivered' | 'opened') => sum(hours.map((cell) => cell[key]))
  return {
    cells: scored,
    days,
    sent: all('sent'),
    openRate: percent(all('opened'), all('delivered')),
    best: ranked.slice(0, 5),
    // Of few hours none is both the best and the worst.
    worst: ranked.slice(5).slice(-5).reverse(),
  }
}

/**
 * Takes the first of each ranking. As worst is reversed, its first is the weakest hour, and it
 * exists only once six hours have enough mails.
 */
export function windowInsights({
  best: [best],
  worst: [worst],
  days,
  sent,
  openRate,
}: ReturnType<typeof engagementWindows>) {
  // The inner sent is that of the day and hides the total. Days with too few mails are left out,
  // so either list can be empty.
  const rates = (own: (day: string) => boolean) =>
    days.filter(({ day, sent }) => sent >= fewestMails && own(day)).map(({ openRate }) => openRate)
  const isWeekend = (day: string) => day === 'Sat' || day === 'Sun'
  const weekend = rates(isWeekend)
  const week = rates((day) => !isWeekend(day))
  const isKnown = weekend.length > 0 && week.length > 0
  // Positive when weekdays do better, which is why the weekend text negates it. With 30 against 24
  // the weekday text applies, as 30 > 28.8, and says 6pp. With 20 against 23 the weekend text
  // applies, as 23 > 22, and turns -3 into 3pp.
  const difference = roundTo(mean(week) - mean(weekend), 1)
  // The texts below are built even when their condition is false, so a missing hour has to pass
  // through here without throwing.
  const at = (cell: typeof best) => cell && `${weekdays[cell.weekday]} at ${hourName(cell.hour)}`
  // Order matters in the inner list on weekdays and weekends: its last entry tests only isKnown,
  // which also holds whenever one of the two before it does. An overall rate from 15 to 25 meets
  // neither of the last two conditions.
  return adviceOf([
    [
      best !== undefined,
      'success',
      undefined,
      `Best send window: ${at(best)} with ${best?.openRate}% open rate and ${best?.clickRate}% click rate.`,
    ],
    [
      worst !== undefined,
      'warning',
      undefined,
      `Avoid sending on ${at(worst)} — only ${worst?.openRate}% opens from ${worst?.sent} sends.`,
    ],
    [
      [
        isKnown && mean(week) > mean(weekend) * 1.2,
        'info',
        undefined,
        `Weekdays outperform weekends by ${difference}pp in open rate — focus sends Mon–Fri.`,
      ],
      [
        isKnown && mean(weekend) > mean(week) * 1.1,
        'info',
        undefined,
        `Weekend engagement is ${-difference}pp higher — your audience responds well to weekend sends.`,
      ],
      [
        isKnown,
        'info',
        undefined,
        'Weekday and weekend engagement are similar — your audience is consistent across the week.',
      ],
    ],
    [
      [
        sent >= fewestMails && openRate > 25,
        'success',
        undefined,
        `Overall ${openRate}% open rate is strong — optimize further by concentrating sends in your top 3 windows.`,
      ],
      [
        sent >= fewestMails && openRate < 15,
        'warning',
        undefined,
        `${openRate}% overall open rate is below average — consider subject line optimization and list hygiene.`,
      ],
    ],
  ])
}

/** When people open their mail, whatever was sent then. */
export function openingTimes(hours: readonly WeekHour[]) {
  const total = sum(hours.map(({ opens }) => opens))
  // Goes by position and not by the cells at hand, so an hour or a day without opens still has its
  // 0 and the lists are always 24 and 7 long.
  const totals = (size: number, of: (cell: WeekHour) => number) =>
    Array.from({ length: size }, (_, i) =>
      sum(hours.filter((cell) => of(cell) === i).map(({ opens }) => opens)),
    )
  // Ties go to the earlier day of a week that begins on Monday: (1 + 6) % 7 is 0 for Monday and (0
  // + 6) % 7 is 6 for Sunday. Dropping hours without opens also means that the score below never
  // divides by zero.
  const slots = [...hours]
    .filter(({ opens }) => opens > 0)
    .sort(
      (a, b) =>
        b.opens - a.opens || ((a.weekday + 6) % 7) - ((b.weekday + 6) % 7) || a.hour - b.hour,
    )
  // A slot's score compares it with the busiest hour, so 40, 30 and 10 opens give 100, 75 and 25.
  // Its confidence goes by the plain number of opens instead.
  return {
    total,
    quality:
      total >= 500
        ? 'Excellent data'
        : total >= 100
          ? 'Good data'
          : total >= 10
            ? 'Limited data'
            : 'No data yet',
    days: totals(7, ({ weekday }) => weekday),
    hours: totals(24, ({ hour }) => hour),
    slots: slots.slice(0, 3).map((slot) => ({
      ...slot,
      score: Math.round((slot.opens / slots[0]!.opens) * 100),
      confidence: slot.opens >= 20 ? 'High' : slot.opens >= 5 ? 'Medium' : 'Low',
    })),
  }
}

// ---------------------------------------------------------------- with what, and where

const deviceNames: [RegExp, string][] = [
  [/mobile|phone|android/i, 'Mobile'],
  [/tablet|ipad/i, 'Tablet'],
  [/desktop|windows|mac|linux/i, 'Desktop'],
]
/**
 * The first pattern that matches wins, so "Android tablet" counts as Mobile. A value that matches
 * none is kept as it is.
 */
export const normaliseDevice = (value: string): string =>
  deviceNames.find(([sign]) => sign.test(value))?.[1] ?? (value || 'Unknown')

const regions = new Intl.DisplayNames('en', { type: 'region', fallback: 'code' })
/**
 * Intl.DisplayNames throws on a malformed code, so only two capital letters reach it, and other
 * values are shown as they came. The two exceptions are shorter than the names it would give.
 */
export const countryName = (code: string): string =>
  code === 'AE'
    ? 'UAE'
    : code === 'HK'
      ? 'Hong Kong'
      : /^[A-Z]{2}$/.test(code)
        ? (regions.of(code) ?? code)
        : code || 'Unknown'

interface Share {
  name: string
  opens: number
}

/** What isn't known of a reader is no country and no device. */
export function geoInsights(countries: readonly Share[], devices: readonly Share[]) {
  const known = (shares: readonly Share[]) => shares.filter(({ name }) => name !== 'Unknown')
  // The first known country is taken for the strongest, so the caller has to pass countries with
  // the most opens first.
  const places = known(countries)
  const [top] = places
  const opens = sum(places.map((place) => place.opens))
  const kinds = known(devices)
  // Several names can mean one kind: with iPhone 30, Android 30 and Windows 40, Mobile has 60 %.
  // Unknown devices are missing from both sums, so they don't press the share down.
  const shareOf = (name: string) =>
    percent(
      sum(kinds.filter((kind) => normaliseDevice(kind.name) === name).map((kind) => kind.opens)),
      sum(kinds.map((kind) => kind.opens)),
    )
  return adviceOf(
    [
      [
        top !== undefined && top.opens > 0,
        'info',
        `${percent(top?.opens ?? 0, opens)}% from ${countryName(top?.name ?? '')}`,
        `${countryName(top?.name ?? '')} is your dominant market. Consider localizing content and send times for this region.`,
      ],
      [
        [
          places.length >= 10,
          'info',
          'Global Reach',
          `Engagement from ${places.length} countries. Consider timezone-aware sending for better open rates.`,
        ],
        [
          places.length > 0 && places.length <= 2 && opens > 10,
          'info',
          'Concentrated Audience',
          `Only ${places.length} countries represented. Your audience is highly localized.`,
        ],
      ],
      [
        shareOf('Mobile') > 50,
        'info',
        'Mobile-First Audience',
        `${shareOf('Mobile')}% opens on mobile. Ensure emails are mobile-optimized with large tap targets.`,
      ],
      [
        shareOf('Desktop') > 70,
        'info',
        'Desktop-Dominant',
        `${shareOf('Desktop')}% opens on desktop. Your audience likely reads during work hours.`,
      ],
    ],
    3,
  )
}
