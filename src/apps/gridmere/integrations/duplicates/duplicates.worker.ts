import type { DatabaseRow } from '#lib/databases/model.ts'
import { type DuplicateMatchConfig, findDuplicateGroups } from './findDuplicates.ts'

export interface DuplicateRequest {
  rows: DatabaseRow[]
  config: DuplicateMatchConfig
}

export interface FoundGroup {
  id: string
  rowIds: string[]
  matchScore: number
}

export type DuplicateReport = { share: number } | { groups: FoundGroup[] }

addEventListener('message', ({ data: { rows, config } }: MessageEvent<DuplicateRequest>) => {
  const report = (message: DuplicateReport) => postMessage(message)
  const found = findDuplicateGroups(rows, config, (share) => report({ share }))
  const groups = found.map(({ id, rows: same, matchScore }) => ({
    id,
    rowIds: same.map((row) => row.id),
    matchScore,
  }))
  report({ groups })
})
