import type { DatabaseProperty, DatabaseRow } from '#lib/databases/model.ts'
import { findValidationErrors } from '#lib/databases/validation.ts'

export interface CheckWork {
  properties: readonly DatabaseProperty[]
  rows: readonly DatabaseRow[]
}

self.onmessage = ({ data: { properties, rows } }: MessageEvent<CheckWork>) => {
  self.postMessage(findValidationErrors(properties, rows))
}
