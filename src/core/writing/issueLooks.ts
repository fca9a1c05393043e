import { CircleAlert, type LucideIcon, Quote, SpellCheck, WandSparkles } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import type { CheckType } from '#lib/writing/issues.ts'

export const issueLooks: Record<CheckType, { label: string; icon: LucideIcon; tone: Tone }> = {
  grammar: { label: 'Grammar', icon: CircleAlert, tone: 'primary' },
  spelling: { label: 'Spelling', icon: SpellCheck, tone: 'destructive' },
  punctuation: { label: 'Punctuation', icon: Quote, tone: 'warning' },
  style: { label: 'Style', icon: WandSparkles, tone: 'neutral' },
}
