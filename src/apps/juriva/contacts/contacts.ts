/*
 * Defines what a contact holds, how each role looks, and the record access that the contact views
 * share.
 */
import {
  Gavel,
  GraduationCap,
  type LucideIcon,
  Package,
  Scale,
  Swords,
  UserRound,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'
import { entries } from '../records/entries.ts'

export interface LegalContact {
  id: string
  name: string
  /**
   * A plain string, so readers must cope with a role that `contactRoles` does not have.
   */
  role: string
  company?: string
  email?: string
  phone?: string
  notes?: string
}

interface ContactRole {
  label: string
  icon: LucideIcon
  tone: Tone
}

/**
 * The order here is also the order of the choices in the contact form.
 */
export const contactRoles: Readonly<Record<string, ContactRole>> = {
  client: { label: 'Client', icon: UserRound, tone: 'success' },
  counsel: { label: 'Counsel', icon: Scale, tone: 'primary' },
  opposing: { label: 'Opposing', icon: Swords, tone: 'destructive' },
  expert: { label: 'Expert', icon: GraduationCap, tone: 'warning' },
  court: { label: 'Court', icon: Gavel, tone: 'neutral' },
  vendor: { label: 'Vendor', icon: Package, tone: 'outline' },
}

export const contacts = entries.of<LegalContact>('contact')
