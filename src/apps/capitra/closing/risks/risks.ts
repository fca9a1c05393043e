/*
 * Defines what a risk record holds, how its choices look and which form fields edit it. The look
 * tables serve twice: choicesOf turns them into the form's options, and the register view looks up
 * labels and hues in them by the stored key.
 */
import {
  CircleAlert,
  CircleCheck,
  HandMetal,
  type LucideIcon,
  ShieldAlert,
  Wrench,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'

export const RISK_CATEGORIES = looksOf({
  market: { label: 'Market', hue: 'blue' },
  execution: { label: 'Execution', hue: 'emerald' },
  legal: { label: 'Legal', hue: 'indigo' },
  financial: { label: 'Financial', hue: 'amber' },
  team: { label: 'Team', hue: 'purple' },
  timing: { label: 'Timing', hue: 'rose' },
  investor: { label: 'Investor', hue: 'teal' },
})

/**
 * Shared by likelihood and impact. Its keys must agree with the weights in riskScore.ts, since the
 * stored key is what gets weighed.
 */
export const RISK_LEVEL_COLORS = looksOf({
  low: { label: 'Low', hue: 'emerald' },
  medium: { label: 'Medium', hue: 'amber' },
  high: { label: 'High', hue: 'orange' },
  critical: { label: 'Critical', hue: 'red' },
})

/**
 * The key `resolved` carries meaning beyond its look: the register view sorts such risks last and
 * leaves them out of the heat grid.
 */
export const RISK_STATUSES = looksOf<string, { icon: LucideIcon }>({
  open: { label: 'Open', hue: 'red', icon: CircleAlert },
  mitigating: { label: 'Mitigating', hue: 'amber', icon: Wrench },
  accepted: { label: 'Accepted', hue: 'blue', icon: HandMetal },
  resolved: { label: 'Resolved', hue: 'emerald', icon: CircleCheck },
})

/**
 * Choice values are typed as plain strings, so the compiler doesn't tie them to the look tables.
 */
export interface Risk {
  id: string
  title: string
  category: string
  likelihood: string
  impact: string
  status: string
  owner?: string
  mitigation?: string
}

/**
 * The initial choices make a new risk an open market risk of medium likelihood and impact, which
 * scores 2 × 2 = 4 and so lands in the Medium band.
 */
export const risks = defineRegister({
  id: 'risk',
  noun: 'risk',
  icon: ShieldAlert,
  hint: 'What could go wrong with the round or the company, and what you do about it.',
  records: companyEntries<Risk>('risk'),
  fields: [
    { key: 'title', label: 'Risk', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(RISK_CATEGORIES),
      initial: 'market',
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(RISK_STATUSES),
      initial: 'open',
    },
    {
      key: 'likelihood',
      label: 'How likely',
      kind: 'choice',
      choices: choicesOf(RISK_LEVEL_COLORS),
      initial: 'medium',
    },
    {
      key: 'impact',
      label: 'How bad',
      kind: 'choice',
      choices: choicesOf(RISK_LEVEL_COLORS),
      initial: 'medium',
    },
    { key: 'owner', label: 'Who sees to it' },
    { key: 'mitigation', label: 'What you do about it', kind: 'long' },
  ],
})
