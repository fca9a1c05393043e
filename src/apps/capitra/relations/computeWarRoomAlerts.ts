/*
 * Works out up to five alerts from the stages and contact days of the investors and from the
 * committed percentage. It counts first, then fills a fixed list in which each slot holds either
 * an alert or `false`, and finally drops the empty slots. Nothing is sorted, so the order of that
 * list is the order on screen. With no investors, only the alert about a nearly complete round can
 * appear.
 */
import {
  CircleCheckBig,
  FileSignature,
  Filter,
  type LucideIcon,
  Search,
  Snowflake,
} from 'lucide-react'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { hues } from '../parts/styles.ts'

export interface WarRoomAlert {
  /**
   * Serves as the list key in `WarRoom` and as the key by which it finds the place to open, so a
   * change here needs the same change there.
   */
  id: string
  icon: LucideIcon
  title: string
  desc: string
  level: 'warning' | 'info'
  /** A text class. */
  color: string
}

/**
 * In milliseconds: 14 days of 86,400,000 each, or 1,209,600,000.
 */
const staleAfter = 14 * 86_400_000

/** What the round needs somebody to look at, from how far its investors are and how much is committed (in percent). */
export function computeWarRoomAlerts(
  investors: readonly Pick<FundraiseInvestor, 'stage' | 'lastContactDate'>[],
  progressPercent: number,
  now = new Date(),
): WarRoomAlert[] {
  const countIn = (...stages: string[]) =>
    investors.filter(({ stage }) => stages.includes(stage)).length
  // An investor without a contact day counts at any stage; the exception for committed and wired
  // applies only to a day that is too old. The comparison is strict, so exactly 14 days isn't
  // stale yet.
  const stale = investors.filter(
    ({ stage, lastContactDate: day }) =>
      !day ||
      (now.getTime() - Date.parse(day) > staleAfter && stage !== 'committed' && stage !== 'wired'),
  ).length
  const early = countIn('identified', 'researched')
  const diligence = countIn('due_diligence')
  const total = investors.length
  // The minimum totals keep small rounds quiet: a missing term sheet is told from six investors
  // on, a thin pipeline from four. With 7 investors, 4 of them early and none at a term sheet,
  // both appear. The percentage is rounded only for the text, so 79.6 raises no alert even though
  // it would read as 80.
  const alerts: (WarRoomAlert | false)[] = [
    stale > 0 && {
      id: 'stale',
      icon: Snowflake,
      title: `${stale} investors going cold`,
      desc: 'No contact in 14+ days — schedule follow-ups',
      level: 'warning',
      color: hues.amber.color,
    },
    countIn('term_sheet') === 0 &&
      total > 5 && {
        id: 'no-ts',
        icon: FileSignature,
        title: 'No term sheets yet',
        desc: 'Focus on moving partner-meeting investors forward',
        level: 'info',
        color: hues.blue.color,
      },
    progressPercent >= 80 && {
      id: 'close',
      icon: CircleCheckBig,
      title: 'Round nearly complete!',
      desc: `${Math.round(progressPercent)}% committed — prepare closing documents`,
      level: 'info',
      color: hues.emerald.color,
    },
    early < 5 &&
      total > 3 && {
        id: 'pipeline',
        icon: Filter,
        title: 'Pipeline running thin',
        desc: `Only ${early} investors in early stages — add more targets`,
        level: 'warning',
        color: hues.orange.color,
      },
    diligence > 0 && {
      id: 'dd',
      icon: Search,
      title: `${diligence} in due diligence`,
      desc: 'Respond to DD requests within 24h to maintain momentum',
      level: 'info',
      color: hues.cyan.color,
    },
  ]
  // Comparing with `false` also narrows the type, which leaves a plain list of `WarRoomAlert`.
  return alerts.filter((alert) => alert !== false)
}
