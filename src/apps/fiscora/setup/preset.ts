import { type BusinessAnswers, financeSettings } from '#lib/ledger/financeSettings.ts'
import { placeGroups } from '../frame/places.ts'
import { financeModules } from '../frame/sections.ts'

export const defaultAnswers = financeSettings.onboarding.answers

/** Sections that a company only sees when it works that way; all others are always on. */
const featureGroups = {
  inventory: ['stock', 'transfers', 'adjustments', 'stock-counts', 'warehouses'],
  ordersFulfillment: ['sales-orders', 'delivery-notes', 'packages', 'sales-returns'],
  payroll: ['employees', 'pay-runs'],
  projects: ['projects', 'time-tracking'],
  multiCurrency: ['currencies'],
  estimates: ['estimates'],
  purchaseOrders: ['purchase-orders', 'goods-receipts'],
  approvals: ['approvals', 'period-locks', 'audit-trail'],
  recurring: ['recurring-invoices'],
}
type FeatureGroup = keyof typeof featureGroups

interface Rule {
  when: (answers: BusinessAnswers) => boolean
  groups?: readonly FeatureGroup[]
  says: string
}

const sellsGoods = ({ businessKind }: BusinessAnswers) =>
  businessKind === 'products' || businessKind === 'mixed'

const rules: readonly Rule[] = [
  {
    when: ({ tracksInventory }) => tracksInventory,
    groups: ['inventory', 'ordersFulfillment'],
    says: 'Inventory tracking with stock levels, warehouses, and adjustments',
  },
  {
    when: (answers) => !answers.tracksInventory && sellsGoods(answers),
    groups: ['ordersFulfillment'],
    says: 'Sales orders and delivery notes (no stock counting)',
  },
  {
    when: (answers) => !answers.tracksInventory && !sellsGoods(answers),
    says: 'Inventory hidden — products & services list stays available',
  },
  {
    when: ({ runsPayroll }) => runsPayroll,
    groups: ['payroll'],
    says: 'Payroll: employees, pay runs, payslips',
  },
  {
    when: ({ usesProjects }) => usesProjects,
    groups: ['projects'],
    says: 'Projects and time tracking',
  },
  {
    when: ({ multiCurrency }) => multiCurrency,
    groups: ['multiCurrency'],
    says: 'Multi-currency invoicing and FX rates',
  },
  {
    when: ({ sendsEstimates }) => sendsEstimates,
    groups: ['estimates'],
    says: 'Estimates & quotes before invoicing',
  },
  {
    when: ({ usesPurchaseOrders, tracksInventory }) => usesPurchaseOrders || tracksInventory,
    groups: ['purchaseOrders'],
    says: 'Purchase orders and goods receipts',
  },
  {
    when: ({ teamSize }) => teamSize === 'medium' || teamSize === 'large',
    groups: ['approvals'],
    says: 'Approvals, period locks, and audit trail for a bigger team',
  },
  {
    when: ({ businessKind }) => businessKind === 'software',
    groups: ['recurring'],
    says: 'Recurring invoices for subscriptions',
  },
  {
    when: ({ wantsPortal }) => wantsPortal,
    says: 'Customer portal (invite customers from Settings → Portals)',
  },
]

function chartFor({ businessKind, tracksInventory }: BusinessAnswers): string {
  if (businessKind === 'software' || businessKind === 'services') {
    return tracksInventory ? 'products' : businessKind
  }
  return businessKind === 'other' && !tracksInventory ? 'general' : 'products'
}

export interface Preset {
  moduleEnabled: Record<string, boolean>
  coaTemplateKey: string
  /** Sentences that tell what was switched on. */
  summary: string[]
}

/** What follows from the answers: the modules, the starter chart, and how to say it. */
export function presetFromAnswers(answers: BusinessAnswers): Preset {
  const optional = Object.values(featureGroups).flat()
  // Places whose screens a later version brings are switched now, or they would all show then.
  const known = [
    ...placeGroups.flatMap(({ places }) => places.map(({ key }) => key)),
    ...financeModules.map(({ id }) => id),
  ].filter((key) => key !== 'dashboard')
  const moduleEnabled = Object.fromEntries(known.map((key) => [key, !optional.includes(key)]))
  const summary: string[] = []
  for (const { when, groups = [], says } of rules) {
    if (!when(answers)) continue
    summary.push(says)
    for (const key of groups.flatMap((group) => featureGroups[group])) moduleEnabled[key] = true
  }
  return { moduleEnabled, coaTemplateKey: chartFor(answers), summary }
}
