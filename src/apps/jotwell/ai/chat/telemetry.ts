import { readStored } from '#core/frame/useStoredValue.ts'
import { readList, readObject } from '#lib/read.ts'

const key = 'jotwell.ai.telemetry.v1'
const most = 50

interface TelemetryEntry {
  model: string
  /** Milliseconds until the first word, and until the last. */
  firstMs?: number
  totalMs?: number
  outputTokens?: number
}

/** Notes on this device how an answer went, the newest fifty for each model. */
export function recordAiTelemetry(entry: TelemetryEntry): void {
  const byModel = readObject(readObject(readStored(key)).byModel)
  const entries = [...readList(byModel[entry.model]), entry].slice(-most)
  try {
    localStorage.setItem(key, JSON.stringify({ byModel: { ...byModel, [entry.model]: entries } }))
  } catch {
    // Without storage nothing is noted.
  }
}
