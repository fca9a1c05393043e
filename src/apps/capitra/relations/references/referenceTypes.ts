/*
 * Gives each kind of reference its look, under the keys that the form stores and that the badge
 * and the brief look up.
 */
import { Building2, Cpu, Heart, type LucideIcon, TrendingUp } from 'lucide-react'
import { looksOf } from '../../parts/looks.ts'

export const REFERENCE_TYPES = looksOf<string, { icon: LucideIcon }>({
  investor: { label: 'Investor', hue: 'emerald', icon: TrendingUp },
  client: { label: 'Client', hue: 'blue', icon: Building2 },
  technical: { label: 'Technical', hue: 'teal', icon: Cpu },
  personal: { label: 'Personal', hue: 'purple', icon: Heart },
})
