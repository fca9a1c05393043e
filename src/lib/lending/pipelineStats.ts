import { type LoanStatus, loanStatuses, loanStatusLabels } from './loanStatus.ts'

interface PipelineApplication {
  id: string
  status: string
  submitted_at: string | null
  legal_name: string | null
  trade_name: string | null
}

interface PipelineDecision {
  loan_application_id: string
  to_status: string
  created_at: string
}

const dayLength = 86_400_000
const slaThresholdDays = 7
/** A draft is nobody's business but the applicant's yet. */
const stageList = loanStatuses.filter((status) => status !== 'draft')

function median(values: readonly number[]): number | null {
  const sorted = [...values].sort((a, b) => a - b)
  const middle = Math.floor(sorted.length / 2)
  if (sorted.length === 0) return null
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** Each application's decisions, oldest first. */
function byApplication<Decision extends PipelineDecision>(decisions: readonly Decision[]) {
  return Map.groupBy(
    decisions.toSorted((a, b) => Date.parse(a.created_at) - Date.parse(b.created_at)),
    ({ loan_application_id }) => loan_application_id,
  )
}

/** When an application came to the status that it has; nothing where that isn't known. */
export function stageEntry(
  { status, submitted_at }: Pick<PipelineApplication, 'status' | 'submitted_at'>,
  decisions: readonly PipelineDecision[],
): number | undefined {
  const times = decisions
    .filter(({ to_status }) => to_status === status)
    .map(({ created_at }) => Date.parse(created_at))
  if (status === 'submitted' && submitted_at) times.push(Date.parse(submitted_at))
  return times.length > 0 ? Math.max(...times) : undefined
}

/** How the pipeline moves: what reached each stage and how long it stayed, and what waits too long. */
export function computeLoanPipelineStats(
  applications: readonly PipelineApplication[],
  decisions: readonly PipelineDecision[],
  now: number = Date.now(),
) {
  const decided = byApplication(decisions)
  const reached = new Map<string, Set<string>>()
  const durations = new Map<string, number[]>()
  const current = new Map<string, number>()
  const reach = (status: string, id: string) =>
    reached.set(status, (reached.get(status) ?? new Set()).add(id))

  for (const { id, status, submitted_at } of applications) {
    current.set(status, (current.get(status) ?? 0) + 1)
    reach(status, id)
    const events = (decided.get(id) ?? []).map(({ to_status, created_at }) => ({
      status: to_status,
      at: Date.parse(created_at),
    }))
    for (const event of events) reach(event.status, id)
    if (submitted_at) {
      reach('submitted', id)
      events.unshift({ status: 'submitted', at: Date.parse(submitted_at) })
    }
    for (const [i, event] of events.entries()) {
      const next = events[i + 1]
      if (!next || next.at < event.at) continue
      const days = durations.get(event.status) ?? []
      durations.set(event.status, [...days, (next.at - event.at) / dayLength])
    }
  }

  const count = (status: LoanStatus) => current.get(status) ?? 0
  const part = (some: number, whole: number) => (whole > 0 ? some / whole : 0)
  const totalSubmitted = reached.get('submitted')?.size ?? 0
  const closed = count('approved') + count('rejected')
  return {
    stages: stageList.map((status) => ({
      status,
      label: loanStatusLabels[status],
      count: reached.get(status)?.size ?? 0,
      medianDays: median(durations.get(status) ?? []),
    })),
    totalSubmitted,
    approvalRate: part(count('approved'), closed),
    rejectionRate: part(count('rejected'), closed),
    withdrawalRate: part(count('withdrawn'), totalSubmitted),
    inFlight: count('submitted') + count('under_review') + count('additional_info'),
    slaBreaches: applications
      .filter(({ status }) => status === 'submitted' || status === 'under_review')
      .flatMap((application) => {
        const { id, legal_name, trade_name, status } = application
        const entry = stageEntry(application, decided.get(id) ?? [])
        const daysInStage = entry === undefined ? 0 : (now - entry) / dayLength
        return daysInStage > slaThresholdDays
          ? [{ id, legal_name, trade_name, status, daysInStage }]
          : []
      })
      .sort((a, b) => b.daysInStage - a.daysInStage),
    slaThresholdDays,
  }
}

export type LoanPipelineStats = ReturnType<typeof computeLoanPipelineStats>
