import {
  ArrowLeftRight,
  Ban,
  CirclePlus,
  FileOutput,
  KeyRound,
  type LucideIcon,
  RefreshCw,
  ScrollText,
  Undo2,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import { capitalize } from '#lib/text.ts'

export interface TransactionLook {
  label: string
  icon: LucideIcon
  /** Shares that come into being, change hands or go back. */
  tone: Tone
}

const looks: Record<string, TransactionLook> = {
  issuance: { label: 'Issuance', icon: CirclePlus, tone: 'success' },
  conversion: { label: 'Conversion', icon: RefreshCw, tone: 'success' },
  exercise: { label: 'Option exercise', icon: KeyRound, tone: 'success' },
  warrant_exercise: { label: 'Warrant exercise', icon: ScrollText, tone: 'success' },
  transfer: { label: 'Transfer', icon: ArrowLeftRight, tone: 'primary' },
  repurchase: { label: 'Buy-back', icon: FileOutput, tone: 'warning' },
  cancellation: { label: 'Cancellation', icon: Ban, tone: 'warning' },
  reversal: { label: 'Reversal', icon: Undo2, tone: 'warning' },
}

/** How a movement of shares is named and marked. An imported type keeps its own words. */
export function transactionLook(type: string): TransactionLook {
  if (Object.hasOwn(looks, type)) return looks[type]!
  return { label: capitalize(type.replaceAll('_', ' ')), icon: ArrowLeftRight, tone: 'neutral' }
}
