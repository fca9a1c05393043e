import { type Day, daysBetween, readDay } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { grantBudgetUnits } from './budgetUnits.ts'
import {
  type ComplianceCompany,
  type ComplianceRound,
  count,
  isCurrent,
  type ValuationRecord,
  valuationInUse,
} from './compliance.ts'
import { type Grant, isVesting, wholeNumber } from './grant.ts'
import { grantVesting } from './vesting.ts'

export interface ComplianceAlert {
  type: 'valuation_expiry' | 'vesting_cliff' | 'option_expiry' | 'round_deadline' | 'general'
  title: string
  message: string
  severity: 'critical' | 'warning' | 'info'
  key: string
}

/** As the company writes its numbers and days. */
interface AlertWords {
  count: (shares: number) => string
  day: (day: Day) => string
}

const usualWords: AlertWords = {
  count,
  day: (day) => new Date(`${day}T00:00:00`).toLocaleDateString(),
}

function valuationAlert(
  valuations: ValuationRecord[],
  grants: Grant[],
  today: Day,
): Omit<ComplianceAlert, 'type'> | undefined {
  const expiry = readDay(valuationInUse(valuations)?.expiry_date)
  if (!expiry) {
    if (grants.length === 0 || valuations.length > 0) return undefined
    return {
      title: 'No 409A Valuation on File',
      message:
        'You have option grants but no 409A valuation. This may create tax compliance issues.',
      severity: 'critical',
      key: 'val-missing',
    }
  }
  const days = daysBetween(today, expiry)
  if (days > 90) return undefined
  if (days <= 0) {
    return {
      title: '409A Valuation Expired',
      message:
        'Your 409A valuation has expired. Obtain a new valuation before issuing any option grants.',
      severity: 'critical',
      key: 'val-expired',
    }
  }
  const title = `409A Expires in ${days} Days`
  return days <= 30
    ? {
        title,
        message: 'Schedule a new 409A valuation to maintain compliance for option pricing.',
        severity: 'warning',
        key: 'val-expiring',
      }
    : {
        title,
        message: 'Consider scheduling your next 409A valuation.',
        severity: 'info',
        key: 'val-upcoming',
      }
}

function cliffAlert(grant: Grant, today: Day, words: AlertWords): ComplianceAlert[] {
  const { cliffDate } = grantVesting(grant, today)
  if (!cliffDate || !grant.vesting_start_date || !isVesting(grant)) return []
  const days = daysBetween(today, cliffDate)
  const left = readDay(grant.termination_date)
  if (days <= 0 || days > 30 || (left && left < cliffDate)) return []
  const alert = { type: 'vesting_cliff', key: `cliff-${grant.id}` } as const
  return [
    days <= 7
      ? {
          ...alert,
          title: `Cliff in ${days} days: ${grant.recipient_name}`,
          message: `${words.count(wholeNumber(grant.shares_granted))} shares vest after cliff on ${words.day(cliffDate)}.`,
          severity: 'warning',
        }
      : {
          ...alert,
          title: `Upcoming cliff: ${grant.recipient_name}`,
          message: `Cliff date ${words.day(cliffDate)} (${days} days).`,
          severity: 'info',
        },
  ]
}

function expiryAlert(grant: Grant, today: Day, words: AlertWords): ComplianceAlert[] {
  const expiry = readDay(grant.expiration_date)
  const options = wholeNumber(grant.shares_granted) - wholeNumber(grant.shares_exercised)
  if (!expiry || options <= 0 || !['fully_vested', 'vesting'].includes(grant.status)) return []
  const days = daysBetween(today, expiry)
  if (days > 30) return []
  const alert = { type: 'option_expiry', key: `optexp-${grant.id}` } as const
  return [
    days <= 0
      ? {
          ...alert,
          title: `Options Expired: ${grant.recipient_name}`,
          message: `${words.count(options)} unexercised options have expired.`,
          severity: 'critical',
        }
      : {
          ...alert,
          title: `Options Expire in ${days}d: ${grant.recipient_name}`,
          message: `${words.count(options)} unexercised options.`,
          severity: 'warning',
        },
  ]
}

function poolAlert(
  grants: Grant[],
  company: ComplianceCompany,
  poolSize: number,
  today: Day,
): ComplianceAlert[] {
  const granted = sum(grants.map((grant) => grantBudgetUnits(grant, today)))
  // Without a pool on record, the size that most companies start with.
  const pool = poolSize > 0 ? poolSize : company.authorized_shares * 0.15
  if (pool <= 0 || granted / pool <= 0.8) return []
  const percent = Math.round((granted / pool) * 100)
  return [
    {
      type: 'general',
      title: `Option Pool ${percent}% Utilized`,
      message: "Consider expanding your option pool before it's fully allocated.",
      severity: percent >= 95 ? 'critical' : 'warning',
      key: 'pool-util',
    },
  ]
}

export function buildComplianceAlerts(
  records: {
    valuations: ValuationRecord[]
    grants: Grant[]
    rounds: ComplianceRound[]
    company: ComplianceCompany
    /** 0 when the company has none on record. */
    optionPoolSize: number
  },
  today: Day,
  words = usualWords,
): ComplianceAlert[] {
  const grants = records.grants.filter(isCurrent)
  const valuation = valuationAlert(records.valuations, grants, today)
  return [
    ...(valuation ? [{ type: 'valuation_expiry' as const, ...valuation }] : []),
    ...grants.flatMap((grant) => cliffAlert(grant, today, words)),
    ...grants.flatMap((grant) => expiryAlert(grant, today, words)),
    ...records.rounds
      .filter((round) => isCurrent(round) && round.status === 'open')
      .map(
        ({ id, name }): ComplianceAlert => ({
          type: 'round_deadline',
          title: `Round Open: ${name}`,
          message: `${name} is currently open. Monitor investor commitments and close when ready.`,
          severity: 'info',
          key: `round-${id}`,
        }),
      ),
    ...poolAlert(records.grants, records.company, records.optionPoolSize, today),
  ]
}
