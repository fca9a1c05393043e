import { holderTypeOptions } from '../../stakeholders/holderOptions.ts'
import type { EntityField } from '../CorrectRecordDialog.tsx'
import type { EntityKind } from './providerExports.ts'

const classTypes = [
  { value: 'common', label: 'Common' },
  { value: 'preferred', label: 'Preferred' },
  { value: 'option_pool', label: 'Option pool' },
]
const grantTypes = ['iso', 'nso', 'rsu', 'rsa', 'sar'].map((value) => ({
  value,
  label: value.toUpperCase(),
}))

/** What the preview of an import shows of each record, and lets people correct. */
export const entityFields: Record<EntityKind, EntityField[]> = {
  shareClasses: [
    { key: 'name', label: 'Name', kind: 'text', required: true },
    { key: 'class_type', label: 'Type', kind: 'choice', options: classTypes },
    { key: 'authorized_shares', label: 'Authorized', kind: 'count' },
    { key: 'price_per_share', label: 'Price', kind: 'money' },
    { key: 'liquidation_preference', label: 'Preference', kind: 'times' },
    { key: 'seniority', label: 'Seniority', kind: 'count' },
  ],
  shareholders: [
    { key: 'name', label: 'Name', kind: 'text', required: true },
    { key: 'email', label: 'E-mail', kind: 'email' },
    { key: 'type', label: 'Type', kind: 'choice', options: holderTypeOptions },
    { key: 'share_class_name', label: 'Share class', kind: 'text' },
    { key: 'shares', label: 'Shares', kind: 'count' },
    { key: 'invested_amount', label: 'Invested', kind: 'money' },
  ],
  rounds: [
    { key: 'name', label: 'Name', kind: 'text', required: true },
    { key: 'round_date', label: 'Closed', kind: 'day' },
    { key: 'raised_amount', label: 'Raised', kind: 'money' },
    { key: 'pre_money_valuation', label: 'Pre-money', kind: 'money' },
    { key: 'post_money_valuation', label: 'Post-money', kind: 'money' },
    { key: 'price_per_share', label: 'Price', kind: 'money' },
    { key: 'shares_issued', label: 'Shares', kind: 'count' },
    { key: 'lead_investor', label: 'Lead', kind: 'text' },
  ],
  grants: [
    { key: 'recipient_name', label: 'Recipient', kind: 'text', required: true },
    { key: 'recipient_email', label: 'E-mail', kind: 'email' },
    { key: 'grant_type', label: 'Type', kind: 'choice', options: grantTypes },
    { key: 'grant_date', label: 'Granted on', kind: 'day', required: true },
    { key: 'shares_granted', label: 'Granted', kind: 'count', required: true },
    { key: 'shares_vested', label: 'Vested', kind: 'count' },
    { key: 'shares_exercised', label: 'Exercised', kind: 'count' },
    { key: 'strike_price', label: 'Strike', kind: 'money' },
    { key: 'current_fmv', label: 'FMV', kind: 'money' },
    { key: 'vesting_period_months', label: 'Vests over (months)', kind: 'count' },
    { key: 'cliff_months', label: 'Cliff (months)', kind: 'count' },
  ],
}
