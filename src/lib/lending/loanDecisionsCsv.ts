import { writeCsv } from '../csv.ts'

interface ExportedDecision {
  id: string
  created_at: string
  from_status: string | null
  to_status: string
  reviewer_id: string | null
  notes: string | null
  loan_application_id: string
}

interface ExportedApplication {
  id: string
  legal_name: string | null
  trade_name: string | null
  assignee_id: string | null
  loan_type: string | null
  requested_amount: number | null
  currency: string | null
  term_months: number | null
  submitted_at: string | null
  contact_email: string | null
}

type Names = ReadonlyMap<string, string>

/** One row for each decision, with the application that it was about. */
export function buildLoanDecisionsCsv(
  decisions: readonly ExportedDecision[],
  applications: readonly ExportedApplication[],
  reviewers: Names = new Map(),
  assignees: Names = new Map(),
): string {
  const byId = new Map(applications.map((application) => [application.id, application]))
  const rows = decisions.map((decision) => {
    const about = byId.get(decision.loan_application_id)
    return {
      decision_id: decision.id,
      decision_at: decision.created_at,
      from_status: decision.from_status,
      to_status: decision.to_status,
      reviewer_id: decision.reviewer_id,
      reviewer_name: reviewers.get(decision.reviewer_id ?? ''),
      notes: decision.notes,
      loan_application_id: decision.loan_application_id,
      applicant: about?.legal_name || about?.trade_name,
      assignee_id: about?.assignee_id,
      assignee_name: assignees.get(about?.assignee_id ?? ''),
      loan_type: about?.loan_type,
      requested_amount: about?.requested_amount,
      currency: about?.currency,
      term_months: about?.term_months,
      submitted_at: about?.submitted_at,
      contact_email: about?.contact_email,
    }
  })
  return writeCsv([columns, ...rows.map((row) => columns.map((column) => row[column]))], {
    lineEnd: '\r\n',
  })
}

const columns = [
  'decision_id',
  'decision_at',
  'from_status',
  'to_status',
  'reviewer_id',
  'reviewer_name',
  'notes',
  'loan_application_id',
  'applicant',
  'assignee_id',
  'assignee_name',
  'loan_type',
  'requested_amount',
  'currency',
  'term_months',
  'submitted_at',
  'contact_email',
] as const
