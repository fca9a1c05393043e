/*
 * Keeps three kinds of record in one table and gives each its own typed view through `entries.of`.
 * The interfaces name their fields in the spelling of columns, as stored.
 */
import { keptEntries } from '#core/registers/keptEntries.ts'

/** Limited partners, reported figures and events, in one table. */
export const entries = keptEntries('purselo_entries', { texts: ['notes'] })

export interface PartnerEntry {
  id: string
  name: string
  type: string
  contact_person?: string | null
  email?: string | null
  target_commitment?: number | null
  actual_commitment?: number | null
  stage: string
  notes?: string | null
}

export interface ReportEntry {
  id: string
  /** The holding that reported it. */
  portfolio_id: string
  /**
   * A quarter, such as "2026-Q1".
   */
  period: string
  metric_name: string
  metric_value: number
  reported_at?: string | null
}

export interface EventEntry {
  id: string
  title: string
  kind_of?: string | null
  date: string
  time?: string | null
  place?: string | null
  company_id?: string | null
  notes?: string | null
}

/**
 * The kind is stored with the row, so renaming it here would lose the entries already written.
 */
export const partnerEntries = entries.of<PartnerEntry>('partner')
export const reportEntries = entries.of<ReportEntry>('report')
export const eventEntries = entries.of<EventEntry>('event')
