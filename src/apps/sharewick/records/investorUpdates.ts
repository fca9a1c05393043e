import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Json } from '#lib/database.generated.ts'
import type { InvestorUpdateModel, UpdateTexts } from '#lib/equity/investorUpdate.ts'
import type { Numeric } from '#lib/equity/records.ts'
import { toNumber } from '#lib/number.ts'
import type { OptionGrant } from './grants.ts'
import type { FundingRound } from './rounds.ts'
import type { SafeInstrument } from './safes.ts'
import type { Shareholder } from './shareholders.ts'

const table = 'sharewick_investor_update_shares'

/** Without the logo and the copied figures, which weigh more than all the rest. */
const shareRecords = defineRecords({
  table,
  key: 'sharewick-investor-updates',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  columns: ['id', 'token', 'period_label', 'as_of_date', 'created_at', 'expires_at', 'is_active'],
  messages: { removed: 'Update deleted' },
})

/** A link to an update, as the list of links shows it. */
export type InvestorUpdateLink = Pick<
  Row<typeof table>,
  'id' | 'token' | 'period_label' | 'as_of_date' | 'created_at' | 'expires_at' | 'is_active'
>

export const updateLink = (token: string): string => publicLink(`/investor-update/${token}`)

export function useInvestorUpdates(companyId: string) {
  const { rows, query } = shareRecords.useList(companyId)
  return {
    links: rows as InvestorUpdateLink[],
    query,
    date: (id: string, expires_at: string | null) => shareRecords.update({ id, expires_at }),
    revoke: async (id: string) => {
      await shareRecords.update({ id, is_active: false })
      toast.success('Link revoked')
    },
    remove: shareRecords.remove,
  }
}

const figure = (value: Numeric) => (value === null || value === undefined ? null : toNumber(value))

/** Of a round's notes, only what kind of round it was leaves the company's records. */
export const toSnapshotRound = (round: FundingRound) => ({
  id: round.id,
  name: round.name,
  round_date: round.round_date ?? null,
  status: round.status,
  raised_amount: toNumber(round.raised_amount),
  pre_money_valuation: figure(round.pre_money_valuation),
  post_money_valuation: figure(round.post_money_valuation),
  price_per_share: figure(round.price_per_share),
  shares_issued: figure(round.shares_issued),
  lead_investor: round.lead_investor ?? null,
  valuation_cap: figure(round.valuation_cap),
  notes: round.notes?.split(/\r?\n/).find((line) => /^Round type:/i.test(line)) ?? null,
})

export const toSnapshotSafe = (safe: SafeInstrument) => ({
  id: safe.id,
  investor_name: safe.investor_name,
  investment_amount: toNumber(safe.investment_amount),
  valuation_cap: figure(safe.valuation_cap),
  cap_type: safe.cap_type ?? null,
  discount_percent: figure(safe.discount_percent),
  status: safe.status,
  archived_at: safe.archived_at ?? null,
  issue_date: safe.issue_date ?? null,
})

export interface NewInvestorUpdate extends UpdateTexts {
  companyId: string
  shareholders: readonly Shareholder[]
  rounds: readonly FundingRound[]
  grants: readonly OptionGrant[]
  safes?: readonly SafeInstrument[]
  model?: InvestorUpdateModel
}

/** Keeps a copy of an update under a new link, which anyone who has it can read. */
export const createInvestorUpdateShare = (update: NewInvestorUpdate) =>
  write({
    run: async () => {
      const company = await supabase
        .from('sharewick_companies')
        .select('workspace_id')
        .eq('id', update.companyId)
        .maybeSingle()
      const workspaceId = dataOf(company)?.workspace_id
      if (!workspaceId) throw new Error('Company workspace not found')
      const { data: session } = await supabase.auth.getSession()
      if (!session.session) throw new Error('You must be signed in to share an investor update')

      const snapshot = {
        companyName: update.companyName,
        locale: update.locale,
        dateFormat: update.dateFormat,
        shareholders: update.shareholders
          .filter((holder) => !holder.archived_at)
          .map(({ name, shares, type }) => ({ name, shares, type })),
        rounds: update.rounds.map(toSnapshotRound),
        grants: update.grants
          .filter((grant) => !grant.archived_at)
          .map(({ status, shares_granted, shares_exercised }) => ({
            status,
            shares_granted,
            shares_exercised,
          })),
        ...(update.safes && { safes: update.safes.map(toSnapshotSafe) }),
        ...(update.model && { model: update.model }),
      }
      const { id, token } = dataOf(
        await supabase
          .from(table)
          .insert({
            company_id: update.companyId,
            workspace_id: workspaceId,
            period_label: update.periodLabel || 'Investor Update',
            as_of_date: update.asOfDate,
            prepared_by: update.preparedBy ?? null,
            highlights: update.highlights ?? null,
            lowlights: update.lowlights ?? null,
            asks: update.asks ?? null,
            logo_data_url: update.logoDataUrl ?? null,
            footer_contact: update.footerContact ?? null,
            currency_symbol: update.currencySymbol || '$',
            snapshot: snapshot as unknown as Json,
          })
          .select('id, token')
          .single(),
      )!
      return { id, token, url: updateLink(token) }
    },
    changes: [table],
  })

interface Sending {
  updateShareId: string
  recipients: string[]
  customMessage?: string
}

/** Mails the link of an update to each recipient alone; `sent` is 0 without a mail server. */
export const sendInvestorUpdate = ({ updateShareId, recipients, customMessage }: Sending) =>
  write({
    run: async () => {
      const answer = await callFunction('sharewick-investor-update-send', {
        updateShareId,
        recipients,
        customMessage: customMessage ?? null,
      })
      if (answer.error) throw new Error(answer.error)
      return { sent: answer.sent ?? 0, recipients: answer.recipients ?? 0 }
    },
    changes: [],
  })
