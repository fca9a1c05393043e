import { expect, it } from 'vitest'
import { BackendError } from '#core/data/errors.ts'
import { sendStatementsInBulk } from './sendStatementsInBulk.ts'

it('sends each statement, tries a busy server again, and counts what came of it', async () => {
  const waits: number[] = []
  const attempts = new Map<string, number>()
  const answers: Record<string, (attempt: number) => { sent: boolean; reason?: string }> = {
    fine: () => ({ sent: true }),
    silent: () => ({ sent: false, reason: 'no_email' }),
    slow: (attempt) => {
      if (attempt < 3) throw new BackendError('throttled', 'Busy')
      return { sent: true }
    },
    refused: () => {
      throw new BackendError('refused', 'Not yours')
    },
  }
  const result = await sendStatementsInBulk(
    Object.keys(answers).map((label) => ({ label })),
    async ({ label }) => {
      const attempt = (attempts.get(label) ?? 0) + 1
      attempts.set(label, attempt)
      return { email: answers[label]!(attempt) }
    },
    { sleep: async (milliseconds) => waits.push(milliseconds) },
  )
  expect(result).toEqual({
    sent: 2,
    noEmail: 1,
    failed: 1,
    total: 4,
    retried: 1,
    errors: [{ label: 'refused', reason: 'Not yours' }],
  })
  expect(waits).toEqual([300, 600])
})
