import { createHash } from 'node:crypto'
import { normalizeCurrencyCode } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { creditsByCategory } from '#lib/grants/credits.ts'
import type { Grant } from '#lib/grants/grant.ts'
import type { GrantOffer } from '#lib/grants/offer.ts'
import { readGrantNotes } from '#lib/notes/grantNotes.ts'
import { sum } from '#lib/number.ts'
import { readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import type { FunctionHost } from '../host.ts'
import { type OutsideLink, openLink } from '../outside/links.ts'
import { Refusal } from '../reply.ts'

interface GrantLink extends OutsideLink {
  company_id: string
  grant_id: string
}

/** What the recipient is asked to decide on, as it stands now. */
export async function openOffer(host: FunctionHost, token: string) {
  const link = await openLink<GrantLink>(host, 'grant', token)
  const db = asService(host)
  const [found, settings, portal] = await Promise.all([
    db
      .from('sharewick_option_grants')
      .select('*, company:sharewick_companies (name)')
      .eq('id', link.grant_id)
      .is('archived_at', null)
      .maybeSingle(),
    db
      .from('sharewick_settings')
      .select('settings')
      .eq('company_id', link.company_id)
      .maybeSingle(),
    db
      .from('sharewick_investor_portals')
      .select('logo_url, brand_color')
      .eq('company_id', link.company_id)
      .maybeSingle(),
  ])
  const error = found.error ?? settings.error ?? portal.error
  if (error) throw error
  if (!found.data) throw new Refusal(404, 'not_found', 'This offer was taken back.')
  const grant = found.data
  const { text, terms, ledger } = readGrantNotes(grant.notes)

  // Neither the recipient's address, which is the proof, nor the evidence behind the credits.
  const shown = {
    company: {
      name: grant.company.name,
      currency: normalizeCurrencyCode(readObject(settings.data?.settings).currency) ?? 'USD',
      logoUrl: portal.data?.logo_url ?? null,
      brandColor: portal.data?.brand_color ?? null,
    },
    recipientName: grant.recipient_name,
    grant: {
      grant_type: grant.grant_type,
      grant_date: grant.grant_date,
      strike_price: grant.strike_price,
      expiration_date: grant.expiration_date,
      shares_granted: grant.shares_granted,
      vesting_start_date: grant.vesting_start_date,
      vesting_period_months: grant.vesting_period_months,
      cliff_months: grant.cliff_months,
      vesting_schedule: grant.vesting_schedule,
      single_trigger_pct: grant.single_trigger_pct,
      double_trigger_pct: grant.double_trigger_pct,
      early_exercise_allowed: grant.early_exercise_allowed,
    },
    notes: {
      text,
      terms: terms
        ? {
            conditional: terms.conditional === true,
            conditions: terms.conditions?.map(({ label, target, unit, sharesPct, due }) => ({
              label,
              target,
              unit,
              sharesPct,
              due,
            })),
            terms: terms.terms,
          }
        : null,
      credits: ledger
        ? {
            hasScheme: ledger.schemeId !== '',
            counting: sum(Object.values(creditsByCategory(ledger.entries))),
            total: ledger.entries.length,
          }
        : null,
    },
  }
  const termsId = createHash('sha256').update(JSON.stringify(shown)).digest('hex')
  const offer: GrantOffer = {
    ...shown,
    status: stateOf(grant),
    expiresAt: link.expires_at,
    termsId,
  }
  return { link, offer, stored: grant }
}

/** A grant that runs was accepted; one that ended otherwise was taken back or turned down. */
function stateOf({ status, expiration_date: lastDay }: Pick<Grant, 'status' | 'expiration_date'>) {
  const isOver = Boolean(lastDay) && (lastDay ?? '') < localToday()
  if (status === 'expired' || (status === 'offered' && isOver)) return 'expired'
  if (status === 'offered') return 'offered'
  return ['cancelled', 'canceled', 'declined'].includes(status) ? 'cancelled' : 'accepted'
}
