/*
 * Maps contract types to icons, with a fallback for unknown codes.
 */
import {
  Building2,
  Compass,
  FileText,
  Handshake,
  Key,
  Layers,
  type LucideIcon,
  Mail,
  Package,
  ScrollText,
  ShoppingCart,
  Store,
  Timer,
  UserRound,
  Waypoints,
} from 'lucide-react'
import type { contractTypes } from '#lib/contracts/contracts.ts'

/**
 * The Record type demands an entry for each contract type, so adding a type without an icon fails
 * to compile.
 */
const icons: Record<keyof typeof contractTypes, LucideIcon> = {
  nda: Handshake,
  msa: Layers,
  sow: ScrollText,
  sla: Timer,
  vendor: Package,
  sales: Store,
  licensing: Key,
  consulting: Compass,
  employment: UserRound,
  lease: Building2,
  partnership: Waypoints,
  procurement: ShoppingCart,
  loi: Mail,
  custom: FileText,
}

/**
 * Takes any string, since rows may hold a code outside the table.
 */
export const typeIcon = (type: string): LucideIcon =>
  icons[type as keyof typeof icons] ?? icons.custom
