/*
 * Holds the access to the compliance log and the choice lists its screen is built from. Entries
 * are read per workspace, newest first, and added or removed as records, while resolving goes
 * through a function in the database. In the lists the value is what a row stores and the label is
 * what people read, so a label can be reworded freely but a changed value no longer matches older
 * rows.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type ComplianceEvent = Row<'heraldo_compliance_log'>

export const complianceLog = defineRecords({
  table: 'heraldo_compliance_log',
  key: 'heraldo-compliance-log',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Compliance event logged', removed: 'Event deleted' },
})

/**
 * Passes just the event's id; which columns are set on resolving is decided in the database and
 * not here.
 */
export const resolveEvent = (id: string) =>
  write({
    run: () => callDatabase('heraldo_resolve_event', { p_id: id }),
    changes: ['heraldo_compliance_log'],
    success: 'Event resolved',
  })

/**
 * The form starts on audit_check, so that value has to stay in the list.
 */
export const eventTypes = [
  { value: 'consent_given', label: 'Consent Given' },
  { value: 'consent_revoked', label: 'Consent Revoked' },
  { value: 'opt_in', label: 'Opt-In' },
  { value: 'opt_out', label: 'Opt-Out' },
  { value: 'data_access_request', label: 'Data Access Request' },
  { value: 'data_deletion_request', label: 'Data Deletion Request' },
  { value: 'bounce_suppression', label: 'Bounce Suppression' },
  { value: 'complaint_received', label: 'Complaint Received' },
  { value: 'unsubscribe_processed', label: 'Unsubscribe Processed' },
  { value: 'policy_violation', label: 'Policy Violation' },
  { value: 'audit_check', label: 'Audit Check' },
  { value: 'regulation_update', label: 'Regulation Update' },
]

export const categories = [
  { value: 'consent', label: 'Consent' },
  { value: 'data_rights', label: 'Data Rights' },
  { value: 'suppression', label: 'Suppression' },
  { value: 'complaint', label: 'Complaint' },
  { value: 'audit', label: 'Audit' },
  { value: 'general', label: 'General' },
]

/**
 * The const assertion keeps each tone a literal type, which lets the screen hand it to a badge.
 * The value info also decides there that an event needs no resolving.
 */
export const severities = [
  { value: 'info', label: 'Info', tone: 'neutral' },
  { value: 'warning', label: 'Warning', tone: 'warning' },
  { value: 'critical', label: 'Critical', tone: 'destructive' },
] as const

export const regulations = [
  { value: 'gdpr', label: 'GDPR' },
  { value: 'can_spam', label: 'CAN-SPAM' },
  { value: 'casl', label: 'CASL' },
  { value: 'ccpa', label: 'CCPA' },
  { value: 'lgpd', label: 'LGPD' },
  { value: 'pecr', label: 'PECR' },
]
