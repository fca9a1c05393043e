import { writeCsv } from '#lib/csv.ts'
import type { ExerciseTaxEstimate } from '#lib/grants/exerciseTax.ts'
import type { OptionGrant } from '../records/grants.ts'
import type { ExerciseRequest } from './exerciseRequests.ts'

export interface EstimatedRequest {
  request: ExerciseRequest
  grant: OptionGrant
  estimate: ExerciseTaxEstimate
}

export const taxEstimatesCsv = (rows: readonly EstimatedRequest[]): string =>
  writeCsv(
    [
      [
        'Recipient',
        'Grant type',
        'Shares',
        'FMV at request',
        'Strike',
        'Bargain element',
        'Ordinary income',
        'Federal tax',
        'State tax',
        'Total estimated tax',
        'Employer withholding',
        'Effective rate %',
        'Cash required',
        'Status',
        'Requested at',
      ],
      ...rows.map(({ request, grant, estimate }) => [
        grant.recipient_name || '—',
        (grant.grant_type ?? 'iso').toUpperCase(),
        request.shares,
        request.fmv_at_request,
        request.strike_price_at_request,
        estimate.bargainElement,
        estimate.ordinaryIncome,
        estimate.federalTax,
        estimate.stateTax,
        estimate.totalTax,
        estimate.employerWithholding,
        estimate.effectiveRatePct,
        estimate.cashRequired,
        request.status,
        request.requested_at,
      ]),
    ],
    { quoteAll: true },
  )
