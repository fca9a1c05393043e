import type { Caller } from './engine/engine.ts'

/** What one request may ask for, such that nobody else waits long for it. */
export interface Limits {
  /** How long a statement may take, in milliseconds, as on a hosted project. */
  time: number
  /** The bytes of a JSON body, for tables and for functions, which get files too. */
  body: number
  functionBody: number
  /** The rows that one request may add, change or remove: each takes up to a fifth of a millisecond. */
  rows: number
  /** The records in what a function is given, however deep they lie: many functions write a row for each. */
  records: number
  /** Filters, those in groups included, and sort keys. */
  conditions: number
  /** Embedded records, and how deep they may lie in each other. */
  embeds: number
  depth: number
}

export const limitsOf: Record<Caller['role'], Limits> = {
  anon: {
    time: 3000,
    body: 100_000,
    functionBody: 5_000_000,
    rows: 100,
    records: 1000,
    conditions: 50,
    embeds: 10,
    depth: 3,
  },
  authenticated: {
    time: 8000,
    body: 25_000_000,
    functionBody: 50_000_000,
    rows: 5000,
    records: 50_000,
    conditions: 200,
    embeds: 50,
    depth: 6,
  },
  service_role: {
    time: 8000,
    body: 50_000_000,
    functionBody: 50_000_000,
    rows: 20_000,
    records: 200_000,
    conditions: 500,
    embeds: 50,
    depth: 10,
  },
}

/** Filters of one subscription to row changes: they are tried on every change. */
export const liveConditions = 10
