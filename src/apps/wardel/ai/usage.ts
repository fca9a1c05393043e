/*
 * Reads the AI usage from two database functions, one for the totals of a period and one for its
 * single calls, and turns the calls into a CSV file. A period is a name from a fixed list, made
 * into a starting moment when it is needed. The calls are read in parts, each continuing from the
 * last call of the part before.
 */
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { writeQuotedCsv } from '#lib/csv.ts'
import { localToday } from '#lib/day.ts'
import { exportWhole } from '../parts/exportWhole.ts'

export const ranges = [
  { value: '1h', label: 'Last hour', hours: 1 },
  { value: '24h', label: 'Last 24 hours', hours: 24 },
  { value: '7d', label: 'Last 7 days', hours: 7 * 24 },
  { value: '30d', label: 'Last 30 days', hours: 30 * 24 },
  { value: '90d', label: 'Last 90 days', hours: 90 * 24 },
] as const
export type Range = (typeof ranges)[number]['value']

/**
 * Counts back from now, so 24h at noon starts at noon yesterday in UTC. A name that isn't in the
 * list falls back to the third entry, seven days, so the order of the list matters here.
 */
const since = (range: Range) => {
  const { hours } = ranges.find(({ value }) => value === range) ?? ranges[2]
  return new Date(Date.now() - hours * 3_600_000).toISOString()
}

interface Share {
  name: string
  calls: number
  cost: number
}

export interface Usage {
  calls: number
  failed: number
  inputTokens: number
  outputTokens: number
  cost: number
  people: number
  /** Within how many milliseconds half of the calls, and 95 of 100, were answered. */
  waits: [number, number] | null
  apps: Share[]
  models: Share[]
  times: (Share & { failed: number })[]
}

export const usageOf = (range: Range) =>
  tableQuery({
    key: ['wardel-ai-usage', range],
    tables: [],
    // The start is computed at each read, not when the query is built, so a refetch under the same
    // key moves the period forward.
    read: async () =>
      (await callDatabase('wardel_ai_usage', {
        p_since: since(range),
        p_zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      })) as unknown as Usage,
  })

export interface AiCall {
  id: string
  created_at: string
  app_key: string
  model: string
  status: string
  input_tokens: number | null
  output_tokens: number | null
  total_tokens: number | null
  latency_ms: number | null
  is_streaming: boolean
  user_id: string | null
  http_status: number | null
  error_message: string | null
  cost_usd: number
}

export const callsPerPage = 100

/**
 * Without a last call it sends no cursor and reads the first part. Otherwise both the moment and
 * the id are sent, since several calls may share one moment.
 */
export const readCalls = async (from: string, last: AiCall | undefined, size = callsPerPage) =>
  (await callDatabase('wardel_ai_calls', {
    p_since: from,
    ...(last && { p_before: last.created_at, p_before_id: last.id }),
    p_size: size,
  })) as unknown as AiCall[]

export const callsSince = since

/** 1.5K, 2.0M, and small numbers as they are. */
export function compactCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count)
}

/**
 * The order must match the values in callsCsv, which are paired with these names by position
 * alone.
 */
const headers = [
  'timestamp',
  'app',
  'model',
  'status',
  'input_tokens',
  'output_tokens',
  'total_tokens',
  'latency_ms',
  'streaming',
  'user_id',
  'http_status',
  'error',
]

export const callsCsv = (calls: readonly AiCall[]): string =>
  writeQuotedCsv(
    headers,
    calls.map((call) => [
      call.created_at,
      call.app_key,
      call.model,
      call.status,
      call.input_tokens,
      call.output_tokens,
      call.total_tokens,
      call.latency_ms,
      call.is_streaming,
      call.user_id,
      call.http_status,
      call.error_message,
    ]),
  )

/** Every call of the range, however many there are. */
export function exportCalls(range: Range): Promise<void> {
  // Fixed once for the whole export, so all parts share one start however long the reading takes.
  const from = since(range)
  const size = 5000
  return exportWhole<AiCall>({
    file: `ai-usage-${range}-${localToday()}.csv`,
    // While nothing is known yet, at(-1) gives undefined and the reading begins with the first
    // part.
    readOn: (known) => readCalls(from, known.at(-1), size),
    size,
    toCsv: callsCsv,
  })
}
