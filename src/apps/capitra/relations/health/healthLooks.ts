/*
 * Gives each trend and risk level the label, hue and icon shown in its badge. The keys are the
 * values that computeRelationshipHealth returns, so a new level there needs an entry here.
 */
import {
  CircleAlert,
  Equal,
  type LucideIcon,
  ShieldAlert,
  ShieldCheck,
  TrendingDown,
  TrendingUp,
  TriangleAlert,
} from 'lucide-react'
import { looksOf } from '../../parts/looks.ts'
import type { HealthTrend, RiskLevel } from './computeRelationshipHealth.ts'

/**
 * The filter on the health screen also takes its choices from here. The trend `critical` reads "At
 * Risk".
 */
export const healthTrends = looksOf<HealthTrend, { icon: LucideIcon }>({
  rising: { label: 'Rising', hue: 'emerald', icon: TrendingUp },
  stable: { label: 'Stable', hue: 'blue', icon: Equal },
  declining: { label: 'Declining', hue: 'amber', icon: TrendingDown },
  critical: { label: 'At Risk', hue: 'red', icon: CircleAlert },
})

/**
 * Medium and high share an icon and differ only in hue and label.
 */
export const riskLevels = looksOf<RiskLevel, { icon: LucideIcon }>({
  low: { label: 'Low Risk', hue: 'emerald', icon: ShieldCheck },
  medium: { label: 'Medium Risk', hue: 'amber', icon: TriangleAlert },
  high: { label: 'High Risk', hue: 'orange', icon: TriangleAlert },
  critical: { label: 'Critical', hue: 'red', icon: ShieldAlert },
})
