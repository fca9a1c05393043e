import { BackendError } from '#core/data/errors.ts'
import { whereLetterLies } from '#core/data/keptLetters.ts'

export interface BulkSendResult {
  sent: number
  noEmail: number
  failed: number
  total: number
  retried: number
  errors: { label: string; reason: string }[]
}

interface BulkOptions {
  concurrency?: number
  maxRetries?: number
  retryBaseMs?: number
  sleep?: (milliseconds: number) => Promise<unknown>
  onProgress?: (done: number, total: number) => void
}

const isTransient = (error: unknown) =>
  error instanceof BackendError && ['network', 'server', 'throttled'].includes(error.kind)

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds))

/** Sends several statements a few at a time. Each fails alone, and only after it was tried again. */
export async function sendStatementsInBulk<Input extends { label: string }>(
  inputs: readonly Input[],
  send: (input: Input) => Promise<{ email?: { sent: boolean; reason?: string } }>,
  {
    concurrency = 3,
    maxRetries = 2,
    retryBaseMs = 300,
    sleep = pause,
    onProgress,
  }: BulkOptions = {},
): Promise<BulkSendResult> {
  const result: BulkSendResult = {
    sent: 0,
    noEmail: 0,
    failed: 0,
    total: inputs.length,
    retried: 0,
    errors: [],
  }
  const waiting = [...inputs]
  const sendOne = async (input: Input) => {
    for (let attempt = 0; ; attempt += 1) {
      try {
        const { email } = await send(input)
        if (email?.reason === 'no_email') result.noEmail += 1
        else if (email && !email.sent) throw new Error(await whereLetterLies())
        else result.sent += 1
        if (attempt > 0) result.retried += 1
        return
      } catch (error) {
        if (attempt < maxRetries && isTransient(error)) {
          await sleep(retryBaseMs * 2 ** attempt)
          continue
        }
        result.failed += 1
        const reason = (error as Error).message || 'Unknown error'
        result.errors.push({ label: input.label, reason })
        return
      }
    }
  }
  const work = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      await sendOne(next)
      onProgress?.(result.sent + result.noEmail + result.failed, inputs.length)
    }
  }
  await Promise.all(Array.from({ length: Math.min(concurrency, inputs.length) }, work))
  return result
}
